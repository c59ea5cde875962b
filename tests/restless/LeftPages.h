#pragma once

#include <QStringList>
#include <map>
#include <memory>

#include "platform/ui/pages/ViewController.h"

namespace restless {

/// Remembers the pages of one process of the phone, to find those that stay in memory after they
/// were left. Main thread.
class LeftPages {
 public:
  /// Often: a page that comes and goes between two calls is not seen.
  void look();
  /// The classes of those that live on though nothing shows them.
  QStringList alive();

 private:
  std::map<ui::ViewController*, std::weak_ptr<ui::Object>> seen_;
};

}  // namespace restless
