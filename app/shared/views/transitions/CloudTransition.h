#pragma once

#include "platform/ui/pages/ViewController.h"

/// Showing a page in one of the client's styles, and closing it in the way that matches. Where a
/// style finds no navigation stack or presenter, nothing happens. Main thread.

enum class CloudTransitionStyle {
  push = 0,
  present = 1,      // in a navigation stack of its own
  flipReplace = 2,  // takes the place of the stack; never completes and cannot be closed
  flipFromLeft = 3,
  flipFromRight = 4,
  replacePresented = 5,
  pushOnRoot = 6,  // on the stack that is the window's root
  plainPush = 7,
};

using TransitionCompletion = std::function<void()>;

void displayViewController(ui::ViewController& from, const ui::PagePtr& page,
                           CloudTransitionStyle style, bool animated,
                           const TransitionCompletion& completion = {});
/// In the style that the top page of its stack was shown with. Without a stack it is dismissed.
void hideViewControllerAnimated(ui::ViewController& page, bool animated,
                                const TransitionCompletion& completion = {});
void hideViewControllerAnimated(ui::ViewController& page, bool animated, CloudTransitionStyle style,
                                const TransitionCompletion& completion = {});
/// Dismisses the page and the page that presented it, seen as one animation.
void dismissWithPresentingAnimated(ui::ViewController& page, bool animated,
                                   const TransitionCompletion& completion = {});
void removeViewControllerFromStack(ui::ViewController& page);
/// As the root of a new navigation stack in the window, which becomes the key window.
void displayInWindow(const ui::PagePtr& page, ui::Window& window, bool showNavBar = true);

ui::NavigationController* getDisplayNavigationController(const ui::ViewController& page);
CloudTransitionStyle getCloudTransitionStyle(ui::ViewController& page);
void setCloudTransitionStyle(ui::ViewController& page, CloudTransitionStyle style);

namespace views {

/// The page's view with one pixel to a point.
ui::Image screenshot(ui::ViewController& page);

}  // namespace views
