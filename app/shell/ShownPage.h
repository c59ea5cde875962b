#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "platform/ui/pages/ViewController.h"

/// Finds the page that the user sees in the app's own window, below any overlay, and shows another
/// on top of it. On the main thread; all give null when there is no window.
namespace shell {

ui::ViewController* rootViewController();
/// The top of the selected tab's stack, or of the root's.
ui::ViewController* lastPushedViewController();
/// The same, or the uppermost page that is presented over it. Alerts don't count.
ui::ViewController* topViewController();

/// Closes open alerts now, and shows the page in the next pass of the main queue.
bool openPage(const ui::PagePtr& page, ZVTransitionType transition);

}  // namespace shell
