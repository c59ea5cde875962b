#include "platform/foundation/queues/MainQueue.h"

#include <QCoreApplication>
#include <QObject>
#include <QTimer>
#include <mutex>

#include "base/BlockQueue.h"
#include "base/Process.h"
#include "base/RunContext.h"

namespace platform {
namespace {

const auto kDrain = static_cast<QEvent::Type>(QEvent::registerEventType());

}  // namespace

class MainQueue::Loop final : public base::Executor, private QObject {
 public:
  Loop() {
    timer_.setSingleShot(true);
    timer_.setTimerType(Qt::PreciseTimer);
    connect(&timer_, &QTimer::timeout, this, [this] { drain(); });
    context_.emplace(nullptr, this);
  }

  void post(base::Block block) override {
    std::lock_guard lock(mutex_);
    if (stopped_) return;
    blocks_.push(std::move(block));
    wake();
  }

  base::Delayed postAfter(base::Millis delay, base::Block block) override {
    std::lock_guard lock(mutex_);
    if (stopped_) return {};
    const int64_t due = base::clock().monotonicUs() + std::chrono::microseconds(delay).count();
    const base::Delayed delayed = blocks_.pushAt(due, std::move(block));
    if (blocks_.nextDueUs() == due) wake();  // the timer is set by the drain, on its own thread
    return delayed;
  }

  bool cancel(const base::Delayed& delayed) override {
    base::Block dropped;
    std::lock_guard lock(mutex_);
    dropped = blocks_.cancel(delayed);
    return dropped != nullptr;
  }

  void stop() override {
    std::deque<base::Block> dropped;
    std::lock_guard lock(mutex_);
    stopped_ = true;
    dropped = blocks_.clear();
  }

  const std::string& name() const override { return name_; }

  void releaseThread() { context_.reset(); }

 private:
  void wake() {
    if (std::exchange(awake_, true)) return;
    QCoreApplication::postEvent(this, new QEvent(kDrain));  // Qt takes the event over
  }

  bool event(QEvent* event) override {
    if (event->type() != kDrain) return QObject::event(event);
    drain();
    return true;
  }

  void drain() {
    std::unique_lock lock(mutex_);
    awake_ = false;
    blocks_.promote(base::clock().monotonicUs());
    for (size_t left = blocks_.readyCount(); left > 0 && blocks_.hasReady(); --left) {
      base::Block block = blocks_.take();
      lock.unlock();
      block();
      block = nullptr;
      lock.lock();
    }
    if (blocks_.hasReady()) wake();
    if (const auto due = blocks_.nextDueUs()) {
      const int64_t wait = std::max<int64_t>(*due - base::clock().monotonicUs(), 0);
      timer_.start(static_cast<int>(std::min<int64_t>((wait + 999) / 1000, 3'600'000)));
    }
  }

  const std::string name_ = "main";
  std::mutex mutex_;
  base::BlockQueue blocks_;
  bool awake_ = false;
  bool stopped_ = false;
  QTimer timer_;
  std::optional<base::RunContext> context_;
};

MainQueue::MainQueue() : loop_(std::make_shared<Loop>()) {
  base::Process::current().setMain(loop_);
}

MainQueue::~MainQueue() {
  loop_->stop();
  loop_->releaseThread();
  base::Process::current().setMain(nullptr);
}

}  // namespace platform
