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

std::shared_ptr<void> FrameClock::start(Tick tick, bool isEndless) {
  auto mover = std::make_shared<Mover>(Mover{std::move(tick), isEndless});
  movers_.push_back(mover);
  request();
  return mover;
}

bool FrameClock::isBusy() const {
  return std::any_of(movers_.begin(), movers_.end(), [](const auto& weak) {
    const auto mover = weak.lock();
    return mover && !mover->isEndless;
  });
}

void FrameClock::request() {
  if (inFrame_) again_ = true;
  if (scheduled_ || inFrame_) return;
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
  again_ = false;
  const auto movers = movers_;
  for (const auto& weak : movers) {
    const auto mover = weak.lock();
    if (!mover || mover->tick(frameTime_)) continue;
    std::erase_if(movers_, [&](const auto& other) { return other.lock() == mover; });
  }
  std::erase_if(movers_, [](const auto& mover) { return mover.expired(); });
  if (frameEnd_) frameEnd_();
  inFrame_ = false;
  if (!movers_.empty() || again_) request();
}

}  // namespace ui
