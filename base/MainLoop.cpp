#include "base/MainLoop.h"

#include <condition_variable>
#include <mutex>

#include "base/BlockQueue.h"
#include "base/Process.h"
#include "base/RunContext.h"

namespace base {

class MainLoop::Loop final : public Executor {
 public:
  void post(Block block) override {
    {
      std::lock_guard lock(mutex_);
      if (stopped_) return;
      blocks_.push(std::move(block));
    }
    changed_.notify_one();
  }

  Delayed postAfter(Millis delay, Block block) override {
    std::lock_guard lock(mutex_);
    if (stopped_) return {};
    const int64_t due = clock().monotonicUs() + std::chrono::microseconds(delay).count();
    const Delayed delayed = blocks_.pushAt(due, std::move(block));
    changed_.notify_one();
    return delayed;
  }

  bool cancel(const Delayed& delayed) override {
    Block dropped;
    std::lock_guard lock(mutex_);
    dropped = blocks_.cancel(delayed);
    return dropped != nullptr;
  }

  void stop() override {
    std::deque<Block> dropped;
    std::lock_guard lock(mutex_);
    stopped_ = true;
    dropped = blocks_.clear();
    changed_.notify_one();
  }

  const std::string& name() const override { return name_; }

  void quit() {
    std::lock_guard lock(mutex_);
    quitting_ = true;
    changed_.notify_one();
  }

  void run() {
    std::unique_lock lock(mutex_);
    while (!stopped_ && !quitting_) {
      blocks_.promote(clock().monotonicUs());
      if (blocks_.hasReady()) {
        Block block = blocks_.take();
        lock.unlock();
        block();
        block = nullptr;
        lock.lock();
      } else if (const auto due = blocks_.nextDueUs()) {
        changed_.wait_for(lock, std::chrono::microseconds(*due - clock().monotonicUs()));
      } else {
        changed_.wait(lock);
      }
    }
    quitting_ = false;
  }

  void claimThread() { context_.emplace(nullptr, this); }
  void releaseThread() { context_.reset(); }

 private:
  const std::string name_ = "main";
  std::mutex mutex_;
  std::condition_variable changed_;
  BlockQueue blocks_;
  bool stopped_ = false;
  bool quitting_ = false;
  std::optional<RunContext> context_;
};

MainLoop::MainLoop() : loop_(std::make_shared<Loop>()) {
  loop_->claimThread();
  Process::current().setMain(loop_);
}

MainLoop::~MainLoop() {
  loop_->releaseThread();
  Process::current().setMain(nullptr);
}

void MainLoop::run() {
  loop_->run();
}

void MainLoop::quit() {
  loop_->quit();
}

}  // namespace base
