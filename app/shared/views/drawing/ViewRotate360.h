#pragma once

#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/view/View.h"

/// Turns any view by full turns. The view's tag tells whether it is turning. Main thread.

inline constexpr int kTurningTag = 1234;
inline constexpr int kStoppedTag = 1235;

enum class RotateTiming { eased = 0, even = 1 };

inline void rotate360WithDuration(ui::View& view, double seconds, double repeatCount = 1,
                                  RotateTiming timing = RotateTiming::eased) {
  auto turning = ui::KeyAnimation::turning(seconds, repeatCount);
  turning.curve = timing == RotateTiming::eased ? ui::kEaseInOut : ui::kLinear;
  ui::play(view, "transform", std::move(turning));
  view.setTag(kTurningTag);
}

inline void stopRotate(ui::View& view) {
  ui::stopPlaying(view, "transform");
  view.setTag(kStoppedTag);
}
