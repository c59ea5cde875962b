#pragma once

#include "platform/ui/pages/ViewController.h"

namespace views {

/// Which pages turn with the device: all on a tablet, none on a phone unless they say so. A
/// navigation stack on a phone follows its top page. Main thread.

enum InterfaceOrientations : unsigned { kOrientationPortrait = 2, kOrientationsAll = 30 };

/// A page derives from it to decide for itself.
class RotatingPage {
 public:
  virtual ~RotatingPage() = default;
  virtual bool shouldAutorotate() const = 0;
  virtual unsigned supportedInterfaceOrientations() const = 0;
};

bool shouldAutorotate(const ui::ViewController& page);
unsigned supportedInterfaceOrientations(const ui::ViewController& page);

}  // namespace views
