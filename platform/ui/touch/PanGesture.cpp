#include "platform/ui/touch/PanGesture.h"

#include <algorithm>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/touch/FingerPath.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

QPointF turnedInto(const View* view, QPointF vector) {
  return view ? view->fromScreen(vector) - view->fromScreen({}) : vector;
}

}  // namespace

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

}  // namespace ui
