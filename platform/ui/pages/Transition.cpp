#include "platform/ui/pages/Transition.h"

#include <algorithm>
#include <utility>

namespace ui {

void PercentDriven::start(std::shared_ptr<Timeline> timeline, double duration,
                          std::function<void()> cancelled) {
  timeline_ = std::move(timeline);
  duration_ = duration;
  cancelled_ = std::move(cancelled);
  timeline_->setProgress(percent_);
}

void PercentDriven::update(double percent) {
  percent_ = std::clamp(percent, 0.0, 1.0);
  if (timeline_ && !over_) timeline_->setProgress(percent_);
}

void PercentDriven::finish() {
  if (std::exchange(over_, true) || !timeline_) return;
  timeline_->finish(true, (1 - percent_) * duration_);
}

void PercentDriven::cancel() {
  if (std::exchange(over_, true) || !timeline_) return;
  if (cancelled_) cancelled_();
  timeline_->finish(false, percent_ * duration_);
}

}  // namespace ui
