#include "sdk/runtime/CXPTaskBase.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "base/RunContext.h"
#include "base/Wait.h"
#include "sdk/runtime/XpLog.h"

namespace {

/// Which task an executor belongs to. Threads look here until the program has ended.
class Tasks {
 public:
  static Tasks& all() {
    static Tasks& only = *std::make_unique<Tasks>().release();
    return only;
  }
  void add(const base::Executor* executor, std::weak_ptr<CXPTaskBase> task) {
    std::lock_guard lock(mutex_);
    tasks_[executor] = std::move(task);
  }
  void remove(const base::Executor* executor) {
    std::lock_guard lock(mutex_);
    tasks_.erase(executor);
  }
  CScopePtr<CXPTaskBase> of(const base::Executor* executor) {
    std::lock_guard lock(mutex_);
    const auto found = tasks_.find(executor);
    return found == tasks_.end() ? nullptr : found->second.lock();
  }

 private:
  std::mutex mutex_;
  std::unordered_map<const base::Executor*, std::weak_ptr<CXPTaskBase>> tasks_;
};

}  // namespace

/// The calls of one task and the executor that they run on, if it is started. Shared with the
/// executor's blocks, because a call may drop the task that runs it.
class CXPTaskBase::Queue : public std::enable_shared_from_this<Queue> {
 public:
  explicit Queue(std::string name) : name(std::move(name)) {}

  bool Start(const std::function<base::ExecutorPtr()>& make, std::weak_ptr<CXPTaskBase> task);
  bool Stop();
  bool IsStarted() const {
    std::lock_guard lock(mutex_);
    return started_;
  }
  bool IsCurrent() const {
    std::lock_guard lock(mutex_);
    return executor_ && base::RunContext::executor() == executor_.get();
  }

  uint32_t Push(CScopeCall call);
  uint32_t PushDelayed(CScopeCall call, base::Millis delay, Mode mode);
  void Cancel(uint32_t id);

  const std::string name;

 private:
  struct Entry {
    CScopeCall call;
    uint32_t id;
    Mode mode = Mode::once;
    base::Millis delay{0};
  };
  /// Entries due at the same time run in the order pushed.
  using Place = std::pair<int64_t, uint64_t>;

  void Round();
  void Wake();
  void Schedule();
  void EndIfStopped();
  void RunImmediate(std::unique_lock<std::mutex>& lock);
  void RunDue(std::unique_lock<std::mutex>& lock);
  void Insert(Entry entry);
  uint32_t NextId();
  bool IsUsed(uint32_t id) const;

  mutable std::mutex mutex_;
  base::ExecutorPtr executor_;
  bool started_ = false;
  bool posted_ = false;  // a round is queued or runs
  base::Delayed wake_;
  int64_t wakeUs_ = 0;

  std::deque<Entry> immediate_;
  std::map<Place, Entry> delayed_;
  std::unordered_map<uint32_t, Place> places_;
  /// Cancelled calls wait here, so that what they hold is destroyed on the task's thread.
  std::vector<CScopeCall> discarded_;
  uint32_t repeating_ = 0;  // the repeating call that runs now; 0 once it is cancelled
  uint32_t lastId_ = 0;
  bool wrapped_ = false;
  uint64_t order_ = 0;
};

bool CXPTaskBase::Queue::Start(const std::function<base::ExecutorPtr()>& make,
                               std::weak_ptr<CXPTaskBase> task) {
  std::lock_guard lock(mutex_);
  if (started_) return false;
  started_ = true;
  if (!executor_) {
    executor_ = make();
    Tasks::all().add(executor_.get(), std::move(task));
    posted_ = false;
    wake_ = {};
  }
  Schedule();
  return true;
}

bool CXPTaskBase::Queue::Stop() {
  base::ExecutorPtr executor;
  {
    std::lock_guard lock(mutex_);
    if (!executor_) return false;
    started_ = false;
    if (base::RunContext::executor() == executor_.get()) {
      // The thread ends after the running call, unless that starts the task again.
      executor_->post([self = shared_from_this()] { self->EndIfStopped(); });
      return true;
    }
    executor = std::move(executor_);
    executor_ = nullptr;
  }
  executor->stop();
  Tasks::all().remove(executor.get());
  return true;
}

void CXPTaskBase::Queue::EndIfStopped() {
  base::ExecutorPtr executor;
  {
    std::lock_guard lock(mutex_);
    if (started_ || !executor_) return;
    executor = std::move(executor_);
    executor_ = nullptr;
  }
  Tasks::all().remove(executor.get());
  executor->stop();
}

uint32_t CXPTaskBase::Queue::Push(CScopeCall call) {
  std::lock_guard lock(mutex_);
  const uint32_t id = NextId();
  immediate_.push_back({std::move(call), id});
  Schedule();
  return id;
}

uint32_t CXPTaskBase::Queue::PushDelayed(CScopeCall call, base::Millis delay, Mode mode) {
  std::lock_guard lock(mutex_);
  const uint32_t id = NextId();
  Insert({std::move(call), id, mode, delay});
  Schedule();
  return id;
}

void CXPTaskBase::Queue::Insert(Entry entry) {
  const int64_t dueUs =
      base::clock().monotonicUs() + std::chrono::microseconds(entry.delay).count();
  const Place place{dueUs, ++order_};
  places_[entry.id] = place;
  delayed_.emplace(place, std::move(entry));
}

uint32_t CXPTaskBase::Queue::NextId() {
  do {
    if (++lastId_ == 0) wrapped_ = true;
  } while (lastId_ == 0 || IsUsed(lastId_));
  return lastId_;
}

bool CXPTaskBase::Queue::IsUsed(uint32_t id) const {
  if (!wrapped_) return false;
  return id == repeating_ || places_.contains(id) ||
         std::any_of(immediate_.begin(), immediate_.end(),
                     [&](const Entry& entry) { return entry.id == id; });
}

void CXPTaskBase::Queue::Cancel(uint32_t id) {
  std::lock_guard lock(mutex_);
  if (id == repeating_) repeating_ = 0;
  if (const auto place = places_.find(id); place != places_.end()) {
    auto node = delayed_.extract(place->second);
    discarded_.push_back(std::move(node.mapped().call));
    places_.erase(place);
    return;
  }
  const auto entry = std::find_if(immediate_.begin(), immediate_.end(),
                                  [&](const Entry& each) { return each.id == id; });
  if (entry == immediate_.end()) return;
  discarded_.push_back(std::move(entry->call));
  immediate_.erase(entry);
}

/// Sees to it that a round runs when there is something to do. Under the lock.
void CXPTaskBase::Queue::Schedule() {
  if (!started_ || posted_) return;
  if (!immediate_.empty()) {
    posted_ = true;
    executor_->post([self = shared_from_this()] { self->Round(); });
    return;
  }
  if (delayed_.empty()) return;
  const int64_t dueUs = delayed_.begin()->first.first;
  if (wake_ && wakeUs_ <= dueUs) return;
  if (wake_) executor_->cancel(wake_);
  const int64_t leftUs = std::max<int64_t>(dueUs - base::clock().monotonicUs(), 0);
  wakeUs_ = dueUs;
  wake_ = executor_->postAfter(base::Millis((leftUs + 999) / 1000),
                               [self = shared_from_this()] { self->Wake(); });
}

void CXPTaskBase::Queue::Wake() {
  {
    std::lock_guard lock(mutex_);
    wake_ = {};
    if (posted_) return;
    posted_ = true;
  }
  Round();
}

/// Runs at most one immediate and one due call, so that neither kind can starve the other.
void CXPTaskBase::Queue::Round() {
  std::vector<CScopeCall> discarded;
  std::unique_lock lock(mutex_);
  discarded.swap(discarded_);
  if (!discarded.empty()) {
    lock.unlock();
    discarded.clear();
    lock.lock();
  }
  if (started_) RunImmediate(lock);
  if (started_) RunDue(lock);
  posted_ = false;
  Schedule();
}

void CXPTaskBase::Queue::RunImmediate(std::unique_lock<std::mutex>& lock) {
  if (immediate_.empty()) return;
  std::optional<CScopeCall> call = std::move(immediate_.front().call);
  immediate_.pop_front();
  lock.unlock();
  (*call)();
  call.reset();
  lock.lock();
}

void CXPTaskBase::Queue::RunDue(std::unique_lock<std::mutex>& lock) {
  if (delayed_.empty() || delayed_.begin()->first.first > base::clock().monotonicUs()) return;
  std::optional<Entry> entry = std::move(delayed_.extract(delayed_.begin()).mapped());
  places_.erase(entry->id);
  if (entry->mode == Mode::repeat) repeating_ = entry->id;
  lock.unlock();
  const bool gone = entry->call() == CScopeCall::kTargetGone;
  if (entry->mode == Mode::once || gone) {
    if (gone && entry->mode == Mode::repeat) {
      xpsyslog(XPLogLevel::error, "task", __LINE__,
               "object is not valid anymore for task[%u], just remove it! please call CancelTask "
               "when object destroyed....",
               entry->id);
    }
    entry.reset();
    lock.lock();
    repeating_ = 0;
    return;
  }
  lock.lock();
  if (std::exchange(repeating_, 0) != 0) {
    Insert(std::move(*entry));
  } else {
    discarded_.push_back(std::move(entry->call));
  }
}

CXPTaskBase::CXPTaskBase(std::string name) : queue_(std::make_shared<Queue>(std::move(name))) {}

CXPTaskBase::~CXPTaskBase() {
  queue_->Stop();
}

bool CXPTaskBase::Start() {
  const bool started = queue_->Start([this] { return MakeExecutor(); }, weak_from_this());
  if (!started) {
    xpsyslog(XPLogLevel::warning, "task", __LINE__, "CXPTaskBase[%s] aready started!",
             GetName().c_str());
  }
  return started;
}

bool CXPTaskBase::Stop() {
  const bool stopped = queue_->Stop();
  if (!stopped) {
    xpsyslog(XPLogLevel::warning, "task", __LINE__, "CXPTaskBase[%s] has not started yet!",
             GetName().c_str());
  }
  return stopped;
}

bool CXPTaskBase::IsStarted() const {
  return queue_->IsStarted();
}
const std::string& CXPTaskBase::GetName() const {
  return queue_->name;
}
bool CXPTaskBase::IsCurrent() const {
  return queue_->IsCurrent();
}

CScopePtr<CXPTaskBase> CXPTaskBase::GetCurrentTask() {
  const base::Executor* const executor = base::RunContext::executor();
  return executor ? Tasks::all().of(executor) : nullptr;
}

uint32_t CXPTaskBase::PushTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call) {
  if (task) return task->queue_->Push(std::move(call));
  xpsyslog(XPLogLevel::error, "task", __LINE__, "push task illegal argument!");
  return 0;
}

uint32_t CXPTaskBase::PushDelayTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call,
                                    base::Millis delay, Mode mode) {
  if (task) return task->queue_->PushDelayed(std::move(call), delay, mode);
  xpsyslog(XPLogLevel::error, "task", __LINE__, "push delay illegal argument!");
  return 0;
}

bool CXPTaskBase::CancelTask(const CScopePtr<CXPTaskBase>& task, uint32_t callId) {
  if (!task || callId == 0) {
    xpsyslog(XPLogLevel::error, "task", __LINE__, "cancel task illegal argument!");
    return false;
  }
  task->queue_->Cancel(callId);
  return true;
}

void CXPTaskBase::Run(const CScopePtr<CXPTaskBase>& task, CScopeHolder target,
                      std::function<void()> body) {
  if (!task || task->IsCurrent()) return body();
  PushTask(task, CScopeCall(std::move(target), std::move(body)));
}

bool CXPTaskBase::RunAndWait(const CScopePtr<CXPTaskBase>& task, CScopeHolder target,
                             std::function<void()> body) {
  if (!task || task->IsCurrent()) {
    body();
    return true;
  }
  // Raised when the call is over, and also when it is dropped: nobody waits for ever.
  struct Over {
    base::Signal signal;
    ~Over() { signal.raise(); }
  };
  auto over = std::make_shared<Over>();
  const base::Signal signal = over->signal;
  const auto ran = std::make_shared<std::atomic<bool>>(false);
  PushTask(task, CScopeCall(std::move(target), [over = std::move(over), ran, &body] {
             body();
             *ran = true;
           }));
  signal.wait();
  return *ran;
}

base::ExecutorPtr CXPTaskBase::MakeExecutor() {
  return base::makeExecutor(GetName());
}
