#include "platform/events/BackgroundTasks.h"

#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {

int BackgroundTasks::begin(std::function<void()> expired) {
  std::lock_guard lock(mutex_);
  if (limit_ <= 0) return kInvalid;
  const int number = ++lastNumber_;
  Task& task = tasks_[number];
  task.expired = std::move(expired);
  if (inBackground_) plan(number, task);
  return number;
}

void BackgroundTasks::end(int task) {
  Task ended;  // what its block holds goes unlocked
  std::lock_guard lock(mutex_);
  const auto found = tasks_.find(task);
  if (found == tasks_.end()) return;
  ended = std::move(found->second);
  Queue::main().cancel(ended.expiry);
  tasks_.erase(found);
}

void BackgroundTasks::setLimit(double seconds) {
  std::lock_guard lock(mutex_);
  limit_ = seconds;
}

void BackgroundTasks::setInBackground(bool inBackground) {
  std::lock_guard lock(mutex_);
  if (std::exchange(inBackground_, inBackground) == inBackground) return;
  for (auto& [number, task] : tasks_) {
    if (inBackground) {
      plan(number, task);
    } else {
      Queue::main().cancel(task.expiry);
    }
  }
}

void BackgroundTasks::plan(int number, Task& task) {
  task.expiry = Queue::main().after(
      limit_, [number] { Application::shared()->backgroundTasks().expire(number); });
}

void BackgroundTasks::expire(int number) {
  std::function<void()> expired;
  {
    std::lock_guard lock(mutex_);
    const auto found = tasks_.find(number);
    if (found == tasks_.end() || !inBackground_) return;
    expired = std::move(found->second.expired);
    tasks_.erase(found);
  }
  if (expired) expired();
}

}  // namespace platform
