// The ready-made gestures. They share their idea of how far a finger may stray.
#include <algorithm>
#include <cmath>

#include "base/Executor.h"
#include "platform/ui/controls/Control.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/touch/LongPressGesture.h"
#include "platform/ui/touch/PanGesture.h"
#include "platform/ui/touch/PinchGesture.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

constexpr double kStray = 10;
constexpr double kNextTapSeconds = 0.3;
/// In this time the loop reads what the finger did while the program stood still.
constexpr double kCatchUpSeconds = 0.05;

double length(QPointF vector) {
  return std::hypot(vector.x(), vector.y());
}

QPointF turnedInto(const View* view, QPointF vector) {
  return view ? view->fromScreen(vector) - view->fromScreen({}) : vector;
}

void later(double seconds, const std::function<void()>& block) {
  base::mainExecutor()->postAfter(base::Millis(std::llround(seconds * 1000)), block);
}

}  // namespace

// --- Taps ---

bool TapGesture::startsOn(const Touch& touch) const {
  for (const View* at = touch.view; at && at != view(); at = at->parent()) {
    const auto* control = dynamic_cast<const Control*>(at);
    if (control && control->isEnabled()) return false;
  }
  return true;
}

QPointF TapGesture::location(const View* view) const {
  return view ? view->fromScreen(first_.onScreen) : first_.onScreen;
}

void TapGesture::down(const Touch& touch) {
  if (fingers() > 1) return fail();
  if (done_ > 0 && length(touch.onScreen - first_.onScreen) > 4 * kStray) return fail();
  first_ = touch;
  ++round_;
}

void TapGesture::moved(const Touch& touch) {
  if (length(touch.onScreen - first_.onScreen) > kStray) fail();
}

void TapGesture::up(const Touch&) {
  if (++done_ >= taps_) {
    begin(GestureState::ended);
    return;
  }
  later(kNextTapSeconds, weakly([this, round = ++round_] {
          if (round == round_) fail();
        }));
}

void TapGesture::reset() {
  done_ = 0;
  ++round_;
}

// --- Long press ---

void LongPressGesture::down(const Touch& touch) {
  if (fingers() > 1) return;
  first_ = touch;
  const int round = ++round_;
  const double last = std::min(seconds_, kCatchUpSeconds);
  const std::function<void()> begins = weakly([this, round] {
    if (round == round_ && fingers() > 0) begin();
  });
  // The last moment is counted by itself, so that a tap during which the program stood still ends
  // as one.
  later(seconds_ - last, [last, begins] { later(last, begins); });
}

void LongPressGesture::moved(const Touch& touch) {
  if (isRunning()) return change(GestureState::changed);
  if (length(touch.onScreen - first_.onScreen) > kStray) fail();
}

void LongPressGesture::up(const Touch&) {
  ++round_;
  if (isRunning()) {
    change(GestureState::ended);
  } else {
    fail();
  }
}

// --- Pan ---

QPointF PanGesture::middle() const {
  return Gesture::location(nullptr);
}

QPointF PanGesture::location(const View* view) const {
  return view ? view->fromScreen(now_) : now_;
}

QPointF PanGesture::translation(const View* view) const {
  return turnedInto(view, now_ - start_);
}

void PanGesture::setTranslation(QPointF translation, const View* view) {
  const QPointF unit =
      view ? view->convert(translation, nullptr) - view->convert(QPointF(), nullptr) : translation;
  start_ = now_ - unit;
}

QPointF PanGesture::velocity(const View* view) const {
  if (byWheel_) return turnedInto(view, wheelVelocity_);
  if (samples_.size() < 2) return {};
  const double now = FrameClock::shared().now();
  const Sample& last = samples_.back();
  if (now - last.time > 0.1) return {};  // the finger rested before it left
  const auto first = std::find_if(samples_.begin(), samples_.end(), [&](const Sample& sample) {
    return last.time - sample.time < 0.1;
  });
  const double time = last.time - first->time;
  return time > 0 ? turnedInto(view, (last.at - first->at) / time) : QPointF();
}

void PanGesture::remember() {
  const double now = FrameClock::shared().now();
  if (!samples_.empty() && samples_.back().time == now) {
    samples_.back().at = now_;
  } else {
    samples_.push_back({now, now_});
  }
  if (samples_.size() > 12) samples_.erase(samples_.begin());
}

void PanGesture::down(const Touch&) {
  const QPointF middle = this->middle();
  if (fingers() == 1 && !isRunning()) {
    start_ = now_ = middle;
    samples_.clear();
    byWheel_ = false;
    touchedDown();
  } else {
    start_ += middle - now_;  // another finger must not make it jump
    now_ = middle;
  }
  remember();
}

void PanGesture::moved(const Touch&) {
  now_ = middle();
  remember();
  if (isRunning()) return change(GestureState::changed);
  const QPointF way = now_ - start_;
  if (length(way) < kStray) return;
  if (!follows(way)) return fail();
  start_ = now_ - way / length(way) * 0.001;  // what it took to be sure is not part of the drag
  begin();
}

void PanGesture::up(const Touch& touch) {
  if (fingers() > 1) {
    QPointF rest;
    for (const Touch& other : touches_) {
      if (other.id != touch.id) rest += other.onScreen / (fingers() - 1);
    }
    start_ += rest - now_;
    now_ = rest;
    return;
  }
  if (isRunning()) {
    change(GestureState::ended);
  } else {
    fail();
  }
  letGo();
}

void PanGesture::reset() {
  samples_.clear();
}

bool PanGesture::wheelBegan(QPointF onScreen, QPointF direction) {
  if (!isEnabled() || isRunning() || fingers() > 0 || !follows(direction)) return false;
  byWheel_ = true;
  wheelVelocity_ = direction;
  start_ = now_ = onScreen;
  touchedDown();
  return begin();
}

void PanGesture::wheelMoved(QPointF delta) {
  if (!byWheel_ || !isRunning()) return;
  now_ += delta;
  wheelVelocity_ = delta / 0.016;
  change(GestureState::changed);
}

void PanGesture::wheelEnded(QPointF velocity) {
  if (!byWheel_ || !isRunning()) return;
  wheelVelocity_ = velocity;
  change(GestureState::ended);
}

// --- Pinch ---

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
