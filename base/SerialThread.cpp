#include "base/SerialThread.h"

#include <pthread.h>

#include <condition_variable>
#include <mutex>

#include "base/BlockQueue.h"
#include "base/RunContext.h"

namespace base {

/// Shared with the thread, which may outlive the executor by a moment.
struct SerialThread::State {
  std::mutex mutex;
  std::condition_variable changed;
  BlockQueue blocks;
  std::weak_ptr<Executor> owner;
  std::shared_ptr<Executor> self;  // held while there is work, so that posted blocks always run
  bool stopping = false;
};

SerialThread::SerialThread(std::string name)
    : name_(std::move(name)), state_(std::make_shared<State>()) {
  thread_ = std::thread([state = state_] { loop(state); });
  pthread_setname_np(thread_.native_handle(), name_.substr(0, 15).c_str());
}

SerialThread::~SerialThread() {
  stop();
}

void SerialThread::post(Block block) {
  // The block may drop the executor before this call has ended.
  const std::shared_ptr<State> state = state_;
  {
    std::lock_guard lock(state->mutex);
    if (state->stopping) return;
    state->blocks.push(std::move(block));
    if (!state->self) state->self = weak_from_this().lock();
  }
  // Without the lock, for which the woken thread would have to wait.
  state->changed.notify_one();
}

Delayed SerialThread::postAfter(Millis delay, Block block) {
  const std::shared_ptr<State> state = state_;  // as in post()
  Delayed delayed;
  {
    std::lock_guard lock(state->mutex);
    if (state->stopping) return {};
    state->owner = weak_from_this();
    const int64_t due = clock().monotonicUs() + std::chrono::microseconds(delay).count();
    delayed = state->blocks.pushAt(due, std::move(block));
  }
  state->changed.notify_one();
  return delayed;
}

bool SerialThread::cancel(const Delayed& delayed) {
  Block dropped;
  std::lock_guard lock(state_->mutex);
  dropped = state_->blocks.cancel(delayed);
  return dropped != nullptr;
}

void SerialThread::stop() {
  std::deque<Block> dropped;
  {
    std::lock_guard lock(state_->mutex);
    state_->stopping = true;
    dropped = state_->blocks.clear();
  }
  state_->changed.notify_one();
  if (!thread_.joinable()) return;
  if (thread_.get_id() == std::this_thread::get_id()) {
    thread_.detach();
  } else {
    thread_.join();
  }
}

void SerialThread::loop(const std::shared_ptr<State>& state) {
  std::unique_lock lock(state->mutex);
  const auto releaseSelf = [&] {
    std::shared_ptr<Executor> self = std::move(state->self);
    lock.unlock();
    self.reset();  // may be the last reference: the destructor then runs here
    lock.lock();
  };

  while (!state->stopping) {
    state->blocks.promote(clock().monotonicUs());
    if (!state->blocks.hasReady()) {
      if (state->self) {
        releaseSelf();
      } else if (const auto due = state->blocks.nextDueUs()) {
        state->changed.wait_for(lock, std::chrono::microseconds(*due - clock().monotonicUs()));
      } else {
        state->changed.wait(lock);
      }
      continue;
    }
    if (!state->self) state->self = state->owner.lock();
    if (!state->self) {  // the owner is being destroyed and is about to stop us
      state->changed.wait(lock);
      continue;
    }
    Block block = state->blocks.take();
    Executor* const self = state->self.get();
    lock.unlock();
    {
      const RunContext context(nullptr, self);
      block();
      block = nullptr;
    }
    lock.lock();
  }
  releaseSelf();
}

}  // namespace base
