#pragma once

#include "platform/ui/pages/Transition.h"

/// A push or pop in which a picture flies from one page to its place on the other. Without a
/// ZVZoomTransitionAnimating at both ends it completes at once. Main thread.
class ZoomTransition final : public ui::Animator {
 public:
  explicit ZoomTransition(bool goingForward) : goingForward_(goingForward) {}

  double duration() const override;
  void animate(const std::shared_ptr<ui::TransitionContext>& context) override;

 private:
  const bool goingForward_;
};

/// The tab bar that `lower` shows and `upper` hides; null when there is none.
ui::ViewPtr tabBarBetween(ui::ViewController& lower, const ui::ViewController& upper);
/// From screen coordinates to the view's.
QRectF rectFromScreen(const ui::View& view, const QRectF& rect);
