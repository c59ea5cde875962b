#include "sdk/runtime/TaskQueue.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/RunContext.h"
#include "sdk/runtime/XpLog.h"

namespace runtime {

bool TaskQueue::isStarted() const {
  std::lock_guard lock(mutex_);
  return started_;
}

bool TaskQueue::isCurrent() const {
  const base::Executor* const running = base::RunContext::executor();
  std::lock_guard lock(mutex_);
  const auto isRunning = [&](const base::ExecutorPtr& each) { return each.get() == running; };
  return running &&
         (isRunning(executor_) || std::any_of(ending_.begin(), ending_.end(), isRunning));
}

bool TaskQueue::start(const std::function<base::ExecutorPtr()>& make) {
  std::lock_guard lock(mutex_);
  if (started_) return false;
  started_ = true;
  if (!executor_) {
    executor_ = make();
    posted_ = false;
    wake_ = {};
  }
  schedule();
  return true;
}

bool TaskQueue::stop() {
  base::ExecutorPtr executor;
  {
    std::lock_guard lock(mutex_);
    if (!executor_) return false;
    started_ = false;
    if (base::RunContext::executor() == executor_.get()) {
      // The thread ends after the running call, unless the task is started again by then.
      executor_->post([self = shared_from_this()] { self->endIfStopped(); });
      return true;
    }
    executor = std::exchange(executor_, nullptr);
    ending_.push_back(executor);
  }
  executor->stop();
  std::lock_guard lock(mutex_);
  std::erase(ending_, executor);
  return true;
}

void TaskQueue::endIfStopped() {
  base::ExecutorPtr executor;
  {
    std::lock_guard lock(mutex_);
    if (started_ || !executor_) return;
    executor = std::exchange(executor_, nullptr);
  }
  executor->stop();
}

uint32_t TaskQueue::push(CScopeCall call) {
  std::lock_guard lock(mutex_);
  const uint32_t id = nextId();
  immediate_.push_back({std::move(call), id});
  schedule();
  return id;
}

uint32_t TaskQueue::pushDelayed(CScopeCall call, base::Millis delay, bool repeat) {
  std::lock_guard lock(mutex_);
  const uint32_t id = nextId();
  insert({std::move(call), id, repeat, delay});
  schedule();
  return id;
}

void TaskQueue::insert(Entry entry) {
  const int64_t dueUs =
      base::clock().monotonicUs() + std::chrono::microseconds(entry.delay).count();
  const Place place{dueUs, ++order_};
  places_[entry.id] = place;
  delayed_.emplace(place, std::move(entry));
}

uint32_t TaskQueue::nextId() {
  do {
    if (++lastId_ == 0) wrapped_ = true;
  } while (lastId_ == 0 || isUsed(lastId_));
  return lastId_;
}

bool TaskQueue::isUsed(uint32_t id) const {
  if (!wrapped_) return false;
  return id == repeating_ || places_.contains(id) ||
         std::any_of(immediate_.begin(), immediate_.end(),
                     [&](const Entry& entry) { return entry.id == id; });
}

void TaskQueue::cancel(uint32_t id) {
  std::lock_guard lock(mutex_);
  if (id == repeating_) repeating_ = 0;
  if (const auto place = places_.find(id); place != places_.end()) {
    auto node = delayed_.extract(place->second);
    discarded_.push_back(std::move(node.mapped().call));
    places_.erase(place);
    return schedule();
  }
  const auto entry = std::find_if(immediate_.begin(), immediate_.end(),
                                  [&](const Entry& each) { return each.id == id; });
  if (entry == immediate_.end()) return;
  discarded_.push_back(std::move(entry->call));
  immediate_.erase(entry);
  schedule();
}

/// Sees to it that a round runs when there is something to do. Under the lock.
void TaskQueue::schedule() {
  if (!started_ || posted_ || running_) return;
  if (!immediate_.empty() || !discarded_.empty()) {
    posted_ = true;
    executor_->post([self = shared_from_this()] { self->round(); });
    return;
  }
  if (delayed_.empty()) return;
  const int64_t dueUs = delayed_.begin()->first.first;
  if (wake_ && wakeUs_ <= dueUs) return;
  if (wake_) executor_->cancel(wake_);
  const int64_t leftUs = std::max<int64_t>(dueUs - base::clock().monotonicUs(), 0);
  wakeUs_ = dueUs;
  wake_ = executor_->postAfter(base::Millis((leftUs + 999) / 1000),
                               [self = shared_from_this()] { self->wake(); });
}

void TaskQueue::wake() {
  {
    std::lock_guard lock(mutex_);
    wake_ = {};
  }
  round();
}

/// Runs at most one immediate and one due call, so that neither kind can starve the other.
void TaskQueue::round() {
  std::unique_lock lock(mutex_);
  // A thread that was stopped may come here late, when the next one has taken over.
  if (running_ || base::RunContext::executor() != executor_.get()) return;
  running_ = true;
  posted_ = false;
  dropDiscarded(lock);
  runImmediate(lock);
  runDue(lock);
  running_ = false;
  schedule();
}

void TaskQueue::dropDiscarded(std::unique_lock<std::mutex>& lock) {
  if (discarded_.empty()) return;
  std::vector<CScopeCall> calls = std::exchange(discarded_, {});
  lock.unlock();
  calls.clear();
  lock.lock();
}

void TaskQueue::runImmediate(std::unique_lock<std::mutex>& lock) {
  if (!started_ || immediate_.empty()) return;
  std::optional<CScopeCall> call = std::move(immediate_.front().call);
  immediate_.pop_front();
  lock.unlock();
  (*call)();
  call.reset();
  lock.lock();
}

void TaskQueue::runDue(std::unique_lock<std::mutex>& lock) {
  const bool due =
      !delayed_.empty() && delayed_.begin()->first.first <= base::clock().monotonicUs();
  if (!started_ || !due) return;
  std::optional<Entry> entry = std::move(delayed_.extract(delayed_.begin()).mapped());
  places_.erase(entry->id);
  if (entry->repeat) repeating_ = entry->id;
  lock.unlock();
  const bool gone = entry->call() == CScopeCall::kTargetGone;
  if (gone && entry->repeat) {
    xpsyslog(XPLogLevel::error, "task", __LINE__,
             "object is not valid anymore for task[%u], just remove it! please call CancelTask "
             "when object destroyed....",
             entry->id);
  }
  if (!entry->repeat || gone) entry.reset();
  lock.lock();
  const bool cancelled = std::exchange(repeating_, 0) == 0;
  if (!entry) return;
  if (cancelled) {
    discarded_.push_back(std::move(entry->call));
  } else {
    insert(std::move(*entry));
  }
}

}  // namespace runtime
