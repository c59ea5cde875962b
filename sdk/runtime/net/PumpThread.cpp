#include "sdk/runtime/net/PumpThread.h"

#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <deque>
#include <optional>
#include <utility>

#include "base/RunContext.h"
#include "sdk/runtime/XpSocket.h"

namespace runtime {
namespace {

short wantedOf(const xpfe::Event& event) {
  return static_cast<short>((event.events & XPEvent::kRead ? POLLIN : 0) |
                            (event.events & XPEvent::kWrite ? POLLOUT : 0));
}

/// What poll() saw, in the pump's terms. Ends of connections show to whoever reads or writes.
int eventsOf(const pollfd& polled) {
  // A broken connection may still hold what arrived before it broke: that is read first.
  const auto holdsData = [&] {
    return (polled.revents & POLLIN) && xpsocket_getunreaddatalen(polled.fd) > 0;
  };
  if ((polled.revents & POLLNVAL) || ((polled.revents & POLLERR) && !holdsData())) {
    return XPEvent::kError;
  }
  return (polled.revents & (POLLIN | POLLHUP) ? XPEvent::kRead : 0) |
         (polled.revents & (POLLOUT | POLLHUP) ? XPEvent::kWrite : 0);
}

}  // namespace

PumpThread::PumpThread(std::string name, std::shared_ptr<xpfe> pump)
    : name_(std::move(name)),
      pump_(std::move(pump)),
      wake_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

PumpThread::~PumpThread() {
  ::close(wake_);
}

std::shared_ptr<PumpThread> PumpThread::start(std::string name, std::shared_ptr<xpfe> pump) {
  const std::shared_ptr<PumpThread> self(new PumpThread(std::move(name), std::move(pump)));
  // The thread's own reference keeps the executor valid for the code that runs on it.
  self->thread_ = std::thread([self] { self->run(); });
  pthread_setname_np(self->thread_.native_handle(), self->name_.substr(0, 15).c_str());
  return self;
}

void PumpThread::post(base::Block block) {
  std::lock_guard lock(mutex_);
  if (stopping_) return;
  blocks_.push(std::move(block));
  wakeIfAsleep();
}

base::Delayed PumpThread::postAfter(base::Millis delay, base::Block block) {
  const int64_t dueUs = base::clock().monotonicUs() + std::chrono::microseconds(delay).count();
  std::lock_guard lock(mutex_);
  if (stopping_) return {};
  const base::Delayed delayed = blocks_.pushAt(dueUs, std::move(block));
  wakeIfAsleep();
  return delayed;
}

bool PumpThread::cancel(const base::Delayed& delayed) {
  base::Block dropped;
  std::lock_guard lock(mutex_);
  dropped = blocks_.cancel(delayed);
  return dropped != nullptr;
}

void PumpThread::stop() {
  std::deque<base::Block> dropped;
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
    dropped = blocks_.clear();
    wakeIfAsleep();
  }
  if (thread_.get_id() == std::this_thread::get_id()) {
    thread_.detach();
  } else if (thread_.joinable()) {
    thread_.join();
  }
}

bool PumpThread::isStopping() {
  std::lock_guard lock(mutex_);
  return stopping_;
}

/// Under the lock.
void PumpThread::wakeIfAsleep() {
  if (std::exchange(asleep_, false)) eventfd_write(wake_, 1);
}

void PumpThread::run() {
  // A task that is started again may still have its old thread in the last call.
  std::unique_lock driving(pump_->Driver(), std::defer_lock);
  while (!driving.try_lock()) {
    if (isStopping()) return;
    std::this_thread::yield();
  }
  const base::RunContext context(nullptr, this);
  while (runReady()) serveDescriptors();
}

/// Runs ready blocks, then it is the descriptors' turn. False once the thread has to end.
bool PumpThread::runReady() {
  constexpr int kMostAtOnce = 64;  // a look at the descriptors costs as much as some blocks
  std::unique_lock lock(mutex_);
  blocks_.promote(base::clock().monotonicUs());
  for (int i = 0; i < kMostAtOnce && blocks_.hasReady(); ++i) {
    base::Block block = blocks_.take();
    lock.unlock();
    block();
    block = nullptr;
    lock.lock();
  }
  return !stopping_;
}

void PumpThread::serveDescriptors() {
  pump_->CollectWanted(events_);
  polled_.assign(1, {wake_, POLLIN, 0});
  for (const xpfe::Event& event : events_) {
    polled_.push_back({static_cast<int>(event.descriptor), wantedOf(event), 0});
  }

  ::poll(polled_.data(), polled_.size(), fallAsleep());
  {
    std::lock_guard lock(mutex_);
    asleep_ = false;
  }
  if (polled_[0].revents != 0) {
    eventfd_t ignored;
    eventfd_read(wake_, &ignored);
  }
  for (size_t i = 0; i < events_.size(); ++i) {
    events_[i].events = polled_[i + 1].revents == 0 ? 0 : eventsOf(polled_[i + 1]);
  }
  pump_->Dispatch(events_);
}

/// For how many milliseconds there is nothing to do; -1 is for ever.
int PumpThread::fallAsleep() {
  std::optional<int64_t> dueUs = pump_->NextDeadlineUs();
  std::lock_guard lock(mutex_);
  if (blocks_.hasReady() || stopping_) return 0;
  asleep_ = true;
  if (const auto next = blocks_.nextDueUs(); next && (!dueUs || *next < *dueUs)) dueUs = next;
  if (!dueUs && wake_ >= 0) return -1;
  // Nobody can wake a thread that found no descriptor left for that; so it looks often.
  const int64_t kLongestMs = wake_ >= 0 ? 60'000 : 10;
  const int64_t leftUs = dueUs ? *dueUs - base::clock().monotonicUs() : kLongestMs * 1000;
  return static_cast<int>(std::clamp<int64_t>((leftUs + 999) / 1000, 0, kLongestMs));
}

}  // namespace runtime
