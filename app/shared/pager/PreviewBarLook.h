#pragma once

#include "platform/ui/pages/NavigationBar.h"
#include "platform/ui/pages/NavigationController.h"

/// The white navigation bar of the preview, for as long as a page is on screen. Main thread.
class PreviewBarLook {
 public:
  void setNavigationBarTheme(ui::NavigationController* navigation);
  /// Also works after the page has left its stack.
  void restorePreviousNavigationBarTheme();
  /// Null unless the look is in force.
  std::shared_ptr<ui::NavigationController> currentNav() const { return currentNav_.lock(); }

 private:
  ui::Weak<ui::NavigationController> currentNav_;
  ui::BarLook previousLook_;
};
