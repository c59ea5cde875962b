#include "platform/foundation/queues/OperationQueue.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <mutex>
#include <utility>
#include <vector>

#include "base/Process.h"

namespace platform {

struct OperationQueue::Handle::Entry {
  Operation operation;
  std::weak_ptr<State> queue;
  enum { waiting, running, ended } stage = waiting;  // guarded by the queue's lock
  bool cancelled = false;
};

struct OperationQueue::State : std::enable_shared_from_this<State> {
  using Entry = Handle::Entry;

  /// Lets go of its place when done, or when nobody can call done any more.
  struct Running {
    std::shared_ptr<State> queue;
    std::shared_ptr<Entry> entry;
    std::atomic<bool> over = false;

    Running(std::shared_ptr<State> queue, std::shared_ptr<Entry> entry)
        : queue(std::move(queue)), entry(std::move(entry)) {}
    ~Running() { end(); }
    void end() {
      if (!over.exchange(true)) queue->end(entry);
    }
  };

  explicit State(int width) : width(static_cast<size_t>(std::max(width, 1))) {}

  void startNext() {
    std::vector<std::shared_ptr<Entry>> next;
    {
      std::lock_guard lock(mutex);
      while (started.size() < width && !waiting.empty()) {
        next.push_back(std::move(waiting.front()));
        waiting.pop_front();
        started.push_back(next.back());
      }
    }
    for (const auto& entry : next) {
      base::globalExecutor()->post([place = std::make_shared<Running>(shared_from_this(), entry)] {
        if (place->queue->begin(*place->entry)) {
          place->entry->operation.start([place] { place->end(); });
        }
      });
    }
  }

  /// False when it was cancelled on its way to the worker thread.
  bool begin(Entry& entry) {
    std::lock_guard lock(mutex);
    if (entry.stage == Entry::waiting) entry.stage = Entry::running;
    return entry.stage == Entry::running;
  }

  void end(const std::shared_ptr<Entry>& entry) {
    {
      std::lock_guard lock(mutex);
      entry->stage = Entry::ended;
      std::erase(started, entry);
    }
    startNext();
  }

  void cancel(const std::shared_ptr<Entry>& entry) {
    bool hadStarted = false;
    {
      std::lock_guard lock(mutex);
      if (entry->stage == Entry::ended || std::exchange(entry->cancelled, true)) return;
      hadStarted = entry->stage == Entry::running;
      if (!hadStarted) {
        entry->stage = Entry::ended;
        std::erase(waiting, entry);
      }
    }
    if (entry->operation.cancelled) entry->operation.cancelled(hadStarted);
  }

  const size_t width;
  std::mutex mutex;
  std::deque<std::shared_ptr<Entry>> waiting;
  std::vector<std::shared_ptr<Entry>> started;  // those that hold a place
};

void OperationQueue::Handle::cancel() const {
  const auto entry = entry_.lock();
  const auto queue = entry ? entry->queue.lock() : nullptr;
  if (queue) queue->cancel(entry);
}

OperationQueue::OperationQueue(int width) : state_(std::make_shared<State>(width)) {}

OperationQueue::~OperationQueue() {
  std::deque<std::shared_ptr<Handle::Entry>> dropped;
  std::lock_guard lock(state_->mutex);
  dropped.swap(state_->waiting);
}

OperationQueue::Handle OperationQueue::add(Operation operation) {
  auto entry = std::make_shared<Handle::Entry>();
  entry->operation = std::move(operation);
  entry->queue = state_;
  Handle handle;
  handle.entry_ = entry;
  {
    std::lock_guard lock(state_->mutex);
    state_->waiting.push_back(std::move(entry));
  }
  state_->startNext();
  return handle;
}

}  // namespace platform
