#include "platform/ui/touch/LongPressGesture.h"

#include <algorithm>

#include "platform/ui/touch/FingerPath.h"

namespace ui {
namespace {

/// In this time the loop reads what the finger did while the program stood still.
constexpr double kCatchUpSeconds = 0.05;

}  // namespace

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

}  // namespace ui
