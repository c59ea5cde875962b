#pragma once

#include "platform/ui/pages/TabBarController.h"

namespace views {

/// Shows or hides the tab bar of the page's tabs, always at once. Main thread.
inline void setTabBarHidden(const ui::ViewController& page, bool hidden) {
  if (ui::TabBarController* const tabs = page.tabBarController()) tabs->setTabBarHidden(hidden);
}

}  // namespace views
