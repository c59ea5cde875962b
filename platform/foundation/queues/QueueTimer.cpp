#include "platform/foundation/queues/QueueTimer.h"

#include <algorithm>
#include <cmath>
#include <mutex>

namespace platform {

struct QueueTimer::State : std::enable_shared_from_this<State> {
  State(const Queue& queue, int64_t intervalMs, std::function<void()> fire)
      : queue(queue),
        intervalMs(std::max<int64_t>(intervalMs, 1)),
        fire(std::move(fire)),
        dueMs(base::clock().monotonicMs() + this->intervalMs) {}

  /// Call with the lock held.
  void plan() {
    const int64_t wait = std::max<int64_t>(dueMs - base::clock().monotonicMs(), 0);
    const auto call = [weak = weak_from_this(), now = ++planned] {
      if (const auto state = weak.lock()) state->fireIfStill(now);
    };
    next = queue.executor()->postAfter(base::Millis(wait), call);
  }

  void fireIfStill(uint64_t number) {
    {
      std::lock_guard lock(mutex);
      if (!running || number != planned) return;
      const int64_t late = base::clock().monotonicMs() - dueMs;
      dueMs += intervalMs * (late / intervalMs + 1);
      plan();
    }
    fire();
  }

  const Queue queue;
  const int64_t intervalMs;
  const std::function<void()> fire;
  std::mutex mutex;
  int64_t dueMs;
  base::Delayed next;
  uint64_t planned = 0;
  bool running = false;
};

QueueTimer::QueueTimer(const Queue& queue, double interval, std::function<void()> fire)
    : state_(std::make_shared<State>(queue, std::llround(interval * 1000), std::move(fire))) {}

void QueueTimer::start() {
  std::lock_guard lock(state_->mutex);
  if (std::exchange(state_->running, true)) return;
  state_->plan();
}

void QueueTimer::stop() {
  std::lock_guard lock(state_->mutex);
  if (!std::exchange(state_->running, false)) return;
  state_->queue.cancel(state_->next);
}

}  // namespace platform
