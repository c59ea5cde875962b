#include "platform/foundation/queues/MergingTrigger.h"

#include <mutex>
#include <utility>

namespace platform {

struct MergingTrigger::State : std::enable_shared_from_this<State> {
  State(const Queue& queue, Merge kind, Handler handler)
      : queue(queue), kind(kind), handler(std::move(handler)) {}

  /// Call with the lock held.
  void postIfNeeded() {
    if (pending == 0 || std::exchange(posted, true)) return;
    queue.async([weak = weak_from_this()] {
      if (const auto state = weak.lock()) state->run();
    });
  }

  void run() {
    std::unique_lock lock(mutex);
    const uint64_t merged = std::exchange(pending, 0);
    lock.unlock();
    handler(merged);
    lock.lock();
    posted = false;
    postIfNeeded();
  }

  const Queue queue;
  const Merge kind;
  const Handler handler;
  std::mutex mutex;
  uint64_t pending = 0;
  bool posted = false;  // until the run has ended
};

MergingTrigger::MergingTrigger(const Queue& queue, Merge merge, Handler handler)
    : state_(std::make_shared<State>(queue, merge, std::move(handler))) {}

void MergingTrigger::merge(uint64_t value) {
  std::lock_guard lock(state_->mutex);
  state_->pending = state_->kind == Merge::add ? state_->pending + value : state_->pending | value;
  state_->postIfNeeded();
}

}  // namespace platform
