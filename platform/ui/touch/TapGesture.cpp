#include "platform/ui/touch/TapGesture.h"

#include <algorithm>

#include "platform/ui/controls/Control.h"
#include "platform/ui/touch/FingerPath.h"
#include "platform/ui/view/View.h"

namespace ui {
namespace {

/// How long others wait for the next tap. Slow hands take longer, and it counts all the same.
constexpr double kNextTapSeconds = 0.3;

}  // namespace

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
  first_ = touch;
  ++round_;
}

void TapGesture::moved(const Touch& touch) {
  if (length(touch.onScreen - first_.onScreen) > kStray) fail();
}

void TapGesture::up(const Touch& touch) {
  // In a row of quick taps, each second one is that of a double tap, and no single one.
  if (touch.taps % 2 == taps_ % 2) {
    begin(GestureState::ended);
    return;
  }
  const double left = doubleTapSeconds() - (touch.time - first_.time);
  later(std::clamp(left, 0.0, kNextTapSeconds), weakly([this, round = ++round_] {
          if (round == round_) fail();
        }));
}

void TapGesture::reset() {
  ++round_;
}

}  // namespace ui
