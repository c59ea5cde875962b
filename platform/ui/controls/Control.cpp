#include "platform/ui/controls/Control.h"

#include "platform/ui/Calls.h"
#include "platform/ui/touch/Touch.h"

namespace ui {
namespace {

/// How far a finger may stray from a button and still press it.
constexpr double kPressTolerance = 40;

}  // namespace

void Control::on(ControlEvent event, Handler handler) {
  handlers_.emplace(++lastHandler_, std::pair(event, std::move(handler)));
}
void Control::offAll() {
  handlers_.clear();
}

void Control::send(ControlEvent event) {
  const auto self = strong(this);
  const auto handlers = handlers_;
  for (const auto& [number, handler] : handlers) {
    if (handler.first == event && handlers_.contains(number)) handler.second(*this);
  }
}

bool Control::isNear(const Touch& touch) const {
  return bounds()
      .adjusted(-kPressTolerance, -kPressTolerance, kPressTolerance, kPressTolerance)
      .contains(touch.in(this));
}

void Control::touchesBegan(const Touch& touch) {
  if (!enabled_ || tracking_ || (touch.taps > 1 && !takesDoubleClicks_)) return;
  tracking_ = beginTracking(touch);
  if (!tracking_) return;
  setHighlighted(true);
  Calls::current().send(*this, ControlEvent::down);
}

void Control::touchesMoved(const Touch& touch) {
  if (!tracking_) return;
  if (!continueTracking(touch)) {
    tracking_ = false;
    setHighlighted(false);
    return;
  }
  setHighlighted(isNear(touch));
}

void Control::touchesEnded(const Touch& touch) {
  if (!tracking_) return;
  const auto self = strong(this);
  tracking_ = false;
  endTracking(touch);
  setHighlighted(false);
  if (enabled_ && isNear(touch)) Calls::current().send(*this, ControlEvent::upInside);
}

void Control::touchesCancelled(const Touch&) {
  if (!tracking_) return;
  tracking_ = false;
  setHighlighted(false);
  Calls::current().send(*this, ControlEvent::cancel);
}

}  // namespace ui
