#include "platform/foundation/queues/Timer.h"

#include <algorithm>
#include <cmath>

#include "platform/foundation/queues/Queue.h"

namespace platform {
namespace {

int64_t toMs(double seconds) {
  return std::llround(std::max(seconds, 0.0) * 1000);
}

}  // namespace

struct Timer::Run : std::enable_shared_from_this<Run> {
  std::function<void()> fire;
  int64_t intervalMs = 0;  // 0 = once
  int64_t dueMs = 0;
  base::Delayed next;
  bool active = true;

  void plan(int64_t delayMs) {
    next = Queue::main().executor()->postAfter(base::Millis(delayMs), [weak = weak_from_this()] {
      if (const auto run = weak.lock()) run->fireNow();
    });
  }

  void fireNow() {
    if (!active) return;
    if (intervalMs == 0) {
      active = false;
      const auto call = std::move(fire);  // what it holds goes now, not with the timer
      return call();
    }
    const int64_t now = base::clock().monotonicMs();
    dueMs += intervalMs * std::max<int64_t>(1, (now - dueMs) / intervalMs + 1);
    plan(std::max<int64_t>(dueMs - now, 0));
    fire();
  }
};

Timer& Timer::operator=(Timer&& other) noexcept {
  cancel();
  run_ = std::move(other.run_);
  return *this;
}

void Timer::start(std::shared_ptr<Run> run, int64_t firstDelayMs) {
  cancel();
  run->dueMs = base::clock().monotonicMs() + firstDelayMs;
  run->plan(firstDelayMs);
  run_ = std::move(run);
}

void Timer::once(double seconds, std::function<void()> fire) {
  auto run = std::make_shared<Run>();
  run->fire = std::move(fire);
  start(std::move(run), toMs(seconds));
}

void Timer::repeat(double seconds, std::function<void()> fire, First first) {
  auto run = std::make_shared<Run>();
  run->fire = std::move(fire);
  run->intervalMs = std::max<int64_t>(toMs(seconds), 1);
  start(std::move(run), first == First::atOnce ? 0 : toMs(seconds));
}

void Timer::cancel() {
  if (!run_) return;
  run_->active = false;
  Queue::main().cancel(run_->next);
  run_.reset();
}

bool Timer::isActive() const {
  return run_ && run_->active;
}

}  // namespace platform
