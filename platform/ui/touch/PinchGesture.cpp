#include "platform/ui/touch/PinchGesture.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/touch/FingerPath.h"
#include "platform/ui/view/View.h"

namespace ui {

double PinchGesture::distance() const {
  if (fingers() < 2) return 0;
  return length(touches_[0].onScreen - touches_[1].onScreen);
}

QPointF PinchGesture::location(const View* view) const {
  return view ? view->fromScreen(center_) : center_;
}

void PinchGesture::down(const Touch&) {
  if (fingers() != 2) return;
  startDistance_ = std::max(distance(), 1.0);
  scale_ = 1;
  lastTime_ = FrameClock::shared().now();
  center_ = Gesture::location(nullptr);
}

void PinchGesture::scaleTo(double scale) {
  const double now = FrameClock::shared().now();
  if (now > lastTime_) velocity_ = (scale - scale_) / (now - lastTime_);
  lastTime_ = now;
  scale_ = scale;
}

void PinchGesture::moved(const Touch&) {
  if (fingers() < 2) return;
  center_ = Gesture::location(nullptr);
  if (!isRunning()) {
    if (std::abs(distance() - startDistance_) < kStray) return;
    startDistance_ = std::max(distance(), 1.0);
    begin();
    return;
  }
  scaleTo(distance() / startDistance_);
  change(GestureState::changed);
}

void PinchGesture::up(const Touch&) {
  if (isRunning()) {
    change(GestureState::ended);
  } else if (fingers() < 2) {
    fail();
  }
}

void PinchGesture::reset() {
  scale_ = 1;
  velocity_ = 0;
}

bool PinchGesture::wheelBegan(QPointF onScreen) {
  if (!isEnabled() || isRunning() || fingers() > 0) return false;
  reset();
  center_ = onScreen;
  lastTime_ = FrameClock::shared().now();
  return begin();
}

void PinchGesture::wheelScaled(double factor) {
  if (!isRunning()) return;
  scaleTo(scale_ * factor);
  change(GestureState::changed);
}

void PinchGesture::wheelEnded() {
  if (isRunning()) change(GestureState::ended);
}

}  // namespace ui
