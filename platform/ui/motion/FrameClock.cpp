#include "platform/ui/motion/FrameClock.h"

#include <algorithm>

#include "base/Process.h"

namespace ui {

FrameClock& FrameClock::shared() {
  return *base::shared<FrameClock>();
}

double FrameClock::now() const {
  return inFrame_ ? frameTime_ : static_cast<double>(base::clock().monotonicUs()) / 1e6;
}

std::shared_ptr<void> FrameClock::start(Tick tick) {
  auto kept = std::make_shared<Tick>(std::move(tick));
  ticks_.push_back(kept);
  request();
  return kept;
}

void FrameClock::request() {
  if (scheduled_ || inFrame_) return;  // inside a frame, its end looks again
  scheduled_ = true;
  const int64_t sinceMs = (base::clock().monotonicUs() - lastFrameUs_) / 1000;
  const auto wait = base::Millis(std::clamp<int64_t>(kFrameMs - sinceMs, 0, kFrameMs));
  base::mainExecutor()->postAfter(wait, [weak = weak_from_this()] {
    if (const auto clock = weak.lock()) clock->frame();
  });
}

void FrameClock::frame() {
  scheduled_ = false;
  lastFrameUs_ = base::clock().monotonicUs();
  frameTime_ = static_cast<double>(lastFrameUs_) / 1e6;
  inFrame_ = true;
  const auto ticks = ticks_;
  for (const auto& weak : ticks) {
    const auto tick = weak.lock();
    if (!tick || (*tick)(frameTime_)) continue;
    std::erase_if(ticks_, [&](const auto& other) { return other.lock() == tick; });
  }
  std::erase_if(ticks_, [](const auto& tick) { return tick.expired(); });
  if (frameEnd_) frameEnd_();
  inFrame_ = false;
  if (!ticks_.empty()) request();
}

}  // namespace ui
