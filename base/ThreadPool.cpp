#include "base/ThreadPool.h"

#include <condition_variable>
#include <mutex>
#include <thread>

#include "base/BlockQueue.h"
#include "base/RunContext.h"
#include "base/SerialThread.h"

namespace base {
namespace {

constexpr int kMostThreads = 64;
constexpr auto kIdleTime = std::chrono::seconds(10);

}  // namespace

struct ThreadPool::State {
  std::mutex mutex;
  std::condition_variable changed;
  BlockQueue blocks;
  std::weak_ptr<Executor> owner;
  int threads = 0;
  int idle = 0;
  bool stopping = false;
};

ThreadPool::ThreadPool(std::string name)
    : name_(std::move(name)),
      state_(std::make_shared<State>()),
      timer_(std::make_shared<SerialThread>(name_ + " timer")) {}

ThreadPool::~ThreadPool() {
  stop();
}

void ThreadPool::post(Block block) {
  // The block may drop the executor before this call has ended.
  const std::shared_ptr<State> state = state_;
  std::unique_lock lock(state->mutex);
  if (state->stopping) return;
  state->owner = weak_from_this();
  state->blocks.push(std::move(block));
  if (static_cast<int>(state->blocks.readyCount()) <= state->idle) {
    // Without the lock, for which the woken thread would have to wait.
    lock.unlock();
    state->changed.notify_one();
  } else if (state->threads < kMostThreads) {
    ++state->threads;
    std::thread([state] { work(state); }).detach();
  }
}

Delayed ThreadPool::postAfter(Millis delay, Block block) {
  return timer_->postAfter(delay, [self = weak_from_this(), block = std::move(block)] {
    if (const auto pool = self.lock()) pool->post(block);
  });
}

bool ThreadPool::cancel(const Delayed& delayed) {
  return timer_->cancel(delayed);
}

void ThreadPool::stop() {
  timer_->stop();
  std::deque<Block> dropped;
  std::unique_lock lock(state_->mutex);
  state_->stopping = true;
  dropped = state_->blocks.clear();
  state_->changed.notify_all();
  if (isCurrent()) return;
  state_->changed.wait(lock, [&] { return state_->threads == 0; });
}

void ThreadPool::work(const std::shared_ptr<State>& state) {
  std::unique_lock lock(state->mutex);
  while (!state->stopping) {
    if (state->blocks.hasReady()) {
      Block block = state->blocks.take();
      const ExecutorPtr owner = state->owner.lock();
      lock.unlock();
      {
        const RunContext context(nullptr, owner.get());
        block();
        block = nullptr;
      }
      lock.lock();
      continue;
    }
    ++state->idle;
    const bool woken = state->changed.wait_for(
        lock, kIdleTime, [&] { return state->stopping || state->blocks.hasReady(); });
    --state->idle;
    if (!woken) break;
  }
  --state->threads;
  state->changed.notify_all();
}

}  // namespace base
