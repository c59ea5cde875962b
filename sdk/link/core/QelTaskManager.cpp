#include "sdk/link/core/QelTaskManager.h"

#include <algorithm>

#include "base/Format.h"
#include "sdk/link/wire/QelLog.h"

namespace {

constexpr size_t kPoolSize = 5;

}  // namespace

QelTaskManager::~QelTaskManager() {
  stopAll();
}

QelTaskManager::Worker* QelTaskManager::workerToShare(std::vector<Worker>& workers,
                                                      QelTaskType type) {
  const size_t most = type == QelTaskType::Shared ? 1 : kPoolSize;
  return workers.size() >= most ? &workers.front() : nullptr;
}

std::shared_ptr<CXPTaskIO> QelTaskManager::alloc(const std::string& name, QelTaskType type) {
  const std::lock_guard lock(mutex_);
  if (name.empty() || stopped_) return nullptr;
  std::vector<Worker>& workers = workers_[name];
  Worker* worker = workerToShare(workers, type);
  if (!worker) {
    const std::string taskName =
        type == QelTaskType::Pool ? base::format("%s_%02zu", name.c_str(), workers.size()) : name;
    worker = &workers.emplace_back(Worker{std::make_shared<CXPTaskIO>(taskName)});
  }
  ++worker->users;
  if (worker->users == 1) worker->task->Start();
  qelDebug()("%s task. name:%s, taskname:%s, count:%d", worker->users == 1 ? "alloc" : "retain",
             name.c_str(), worker->task->GetName().c_str(), worker->users);
  return worker->task;
}

void QelTaskManager::release(const std::string& name, const std::shared_ptr<CXPTaskIO>& task) {
  {
    const std::lock_guard lock(mutex_);
    const auto known = workers_.find(name);
    if (known == workers_.end()) return;
    const auto worker = std::ranges::find(known->second, task, &Worker::task);
    if (worker == known->second.end()) return;
    --worker->users;
    qelDebug()("%s task. name:%s, taskname:%s, count:%d", worker->users == 0 ? "delete" : "release",
               name.c_str(), task->GetName().c_str(), worker->users);
    if (worker->users > 0) return;
    // Whoever asks from now on gets another one, not the one that is being stopped.
    known->second.erase(worker);
  }
  // Waits for the call that runs, so not under the lock.
  task->Stop();
}

void QelTaskManager::stopAll() {
  std::map<std::string, std::vector<Worker>> workers;
  {
    const std::lock_guard lock(mutex_);
    stopped_ = true;
    workers.swap(workers_);
  }
  for (const auto& [name, tasks] : workers) {
    for (const Worker& worker : tasks) worker.task->Stop();
  }
}
