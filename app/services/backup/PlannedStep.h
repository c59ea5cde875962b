#pragma once

#include <memory>

#include "platform/foundation/queues/Queue.h"

namespace backup {

/// One delayed step on a serial queue, used from that queue only. What has not run when it is
/// cancelled or destroyed never runs.
class PlannedStep {
 public:
  explicit PlannedStep(platform::Queue queue) : queue_(std::move(queue)) {}

  /// Does nothing while a step is planned, so that many requests give one run.
  void plan(double seconds, platform::Block step) {
    if (step_) return;
    step_ = std::make_shared<platform::Block>(std::move(step));
    queue_.after(seconds, [this, planned = std::weak_ptr(step_)] {
      if (!planned.expired()) runNow();
    });
  }
  /// Runs the planned step, if there is one, without waiting for its time.
  void runNow() {
    if (const auto step = std::exchange(step_, nullptr)) (*step)();
  }
  void cancel() { step_ = nullptr; }

 private:
  const platform::Queue queue_;
  std::shared_ptr<platform::Block> step_;
};

}  // namespace backup
