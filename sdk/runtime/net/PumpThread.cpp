#include "sdk/runtime/net/PumpThread.h"

#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <mutex>

#include "base/BlockQueue.h"
#include "base/RunContext.h"
#include "sdk/runtime/XpSocket.h"

namespace runtime {

/// Shared with the thread, which may outlive the executor by a moment.
class PumpThread::Loop {
 public:
  explicit Loop(std::shared_ptr<xpfe> pump)
      : pump_(std::move(pump)), wake_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
  ~Loop() { ::close(wake_); }

  void run(base::Executor* self);
  void post(base::Block block);
  base::Delayed postAfter(base::Millis delay, base::Block block);
  bool cancel(const base::Delayed& delayed);
  void stop();

 private:
  bool runReady();
  int timeoutMs(std::optional<int64_t> dueUs) const;
  void serveDescriptors();
  void wakeIfAsleep();

  const std::shared_ptr<xpfe> pump_;
  const int wake_;
  std::mutex mutex_;
  base::BlockQueue blocks_;
  bool asleep_ = false;
  bool stopping_ = false;

  // The thread's own, kept to save allocations.
  std::vector<xpfe::Event> wanted_;
  std::vector<xpfe::Event> ready_;
};

void PumpThread::Loop::post(base::Block block) {
  std::lock_guard lock(mutex_);
  if (stopping_) return;
  blocks_.push(std::move(block));
  wakeIfAsleep();
}

base::Delayed PumpThread::Loop::postAfter(base::Millis delay, base::Block block) {
  const int64_t dueUs = base::clock().monotonicUs() + std::chrono::microseconds(delay).count();
  std::lock_guard lock(mutex_);
  if (stopping_) return {};
  const base::Delayed delayed = blocks_.pushAt(dueUs, std::move(block));
  wakeIfAsleep();
  return delayed;
}

bool PumpThread::Loop::cancel(const base::Delayed& delayed) {
  std::lock_guard lock(mutex_);
  return blocks_.cancel(delayed);
}

void PumpThread::Loop::stop() {
  std::deque<base::Block> dropped;
  std::lock_guard lock(mutex_);
  stopping_ = true;
  dropped = blocks_.clear();
  wakeIfAsleep();
}

/// Under the lock.
void PumpThread::Loop::wakeIfAsleep() {
  if (!asleep_) return;
  asleep_ = false;
  eventfd_write(wake_, 1);
}

void PumpThread::Loop::run(base::Executor* self) {
  const base::RunContext context(nullptr, self);
  while (runReady()) serveDescriptors();
}

/// Runs ready blocks, then it is the descriptors' turn. False once the thread has to end.
bool PumpThread::Loop::runReady() {
  constexpr int kMostAtOnce = 64;  // a look at the descriptors costs as much as some blocks
  std::unique_lock lock(mutex_);
  blocks_.promote(base::clock().monotonicUs());
  for (int i = 0; i < kMostAtOnce && blocks_.hasReady(); ++i) {
    base::Block block = blocks_.take();
    lock.unlock();
    block();
    block = nullptr;
    lock.lock();
    if (stopping_) break;
  }
  return !stopping_;
}

int PumpThread::Loop::timeoutMs(std::optional<int64_t> dueUs) const {
  if (!dueUs) return -1;
  const int64_t leftUs = *dueUs - base::clock().monotonicUs();
  constexpr int64_t kLongestMs = 60'000;
  return static_cast<int>(std::clamp<int64_t>((leftUs + 999) / 1000, 0, kLongestMs));
}

void PumpThread::Loop::serveDescriptors() {
  pump_->CollectWanted(wanted_);
  std::array<pollfd, xpfe::kMost + 1> polled;
  polled[0] = {wake_, POLLIN, 0};
  for (size_t i = 0; i < wanted_.size(); ++i) {
    const short events = static_cast<short>((wanted_[i].events & XPEvent::kRead ? POLLIN : 0) |
                                            (wanted_[i].events & XPEvent::kWrite ? POLLOUT : 0));
    polled[i + 1] = {static_cast<int>(wanted_[i].descriptor), events, 0};
  }

  std::optional<int64_t> dueUs = pump_->NextDeadlineUs();
  int timeout = 0;
  {
    std::lock_guard lock(mutex_);
    if (!blocks_.hasReady() && !stopping_) {
      if (const auto next = blocks_.nextDueUs(); next && (!dueUs || *next < *dueUs)) dueUs = next;
      timeout = timeoutMs(dueUs);
      asleep_ = timeout != 0;
    }
  }
  ::poll(polled.data(), wanted_.size() + 1, timeout);
  if (timeout != 0) {
    std::lock_guard lock(mutex_);
    asleep_ = false;
  }
  if (polled[0].revents != 0) {
    eventfd_t ignored;
    eventfd_read(wake_, &ignored);
  }

  ready_.clear();
  for (size_t i = 0; i < wanted_.size(); ++i) {
    const int seen = polled[i + 1].revents;
    if (seen == 0) continue;
    int events = 0;
    if (seen & (POLLIN | POLLHUP)) events |= XPEvent::kRead;
    if (seen & (POLLOUT | POLLHUP)) events |= XPEvent::kWrite;
    // A broken connection may still hold what arrived before it broke: that is read first.
    const bool readFirst = (seen & POLLIN) && (wanted_[i].events & XPEvent::kRead) &&
                           xpsocket_getunreaddatalen(wanted_[i].descriptor) > 0;
    if ((seen & POLLNVAL) || ((seen & POLLERR) && !readFirst)) events = XPEvent::kError;
    ready_.push_back({wanted_[i].descriptor, events});
  }
  pump_->Dispatch(ready_);
}

PumpThread::PumpThread(std::string name, std::shared_ptr<xpfe> pump)
    : name_(std::move(name)), loop_(std::make_shared<Loop>(std::move(pump))) {}

std::shared_ptr<PumpThread> PumpThread::start(std::string name, std::shared_ptr<xpfe> pump) {
  const std::shared_ptr<PumpThread> self(new PumpThread(std::move(name), std::move(pump)));
  // The thread's own reference keeps the executor valid for the code that runs on it.
  self->thread_ = std::thread([self] { self->loop_->run(self.get()); });
  pthread_setname_np(self->thread_.native_handle(), self->name_.substr(0, 15).c_str());
  return self;
}

void PumpThread::post(base::Block block) {
  loop_->post(std::move(block));
}
base::Delayed PumpThread::postAfter(base::Millis delay, base::Block block) {
  return loop_->postAfter(delay, std::move(block));
}
bool PumpThread::cancel(const base::Delayed& delayed) {
  return loop_->cancel(delayed);
}

void PumpThread::stop() {
  loop_->stop();
  if (!thread_.joinable()) return;
  if (thread_.get_id() == std::this_thread::get_id()) {
    thread_.detach();
  } else {
    thread_.join();
  }
}

}  // namespace runtime
