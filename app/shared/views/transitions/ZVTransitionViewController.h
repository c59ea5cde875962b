#pragma once

#include "platform/ui/pages/ViewController.h"
#include "platform/ui/touch/PanGesture.h"

/// How a page is pushed and popped. None is the standard slide.
enum ZVTransitionStyle : unsigned {
  kTransitionNone = 0,
  kTransitionFade = 2,
  kTransitionZoom = 4,
  kTransitionPullDown = 8,  // a downward drag closes the page
  kTransitionPicture = kTransitionZoom | kTransitionPullDown,
};

/// A page that chooses its own transition. With a style it makes ZVTransitionAnimation the delegate
/// of the navigation controller that holds it. Main thread.
class ZVTransitionViewController : public ui::ViewController {
 public:
  unsigned zvTransitionAnimationStyle() const { return style_; }
  virtual void setZvTransitionAnimationStyle(unsigned style);
  /// Null until the page has been in a navigation stack with the pull-down style.
  const std::shared_ptr<ui::PanGesture>& transitionAnimationDownGesture() const { return pull_; }

  void viewWillAppear(bool animated) override;

 private:
  void applyStyle();

  unsigned style_ = kTransitionNone;
  std::shared_ptr<ui::PanGesture> pull_;
};
