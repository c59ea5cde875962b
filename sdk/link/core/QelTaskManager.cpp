#include "sdk/link/core/QelTaskManager.h"

#include <algorithm>

#include "base/Log.h"
#include "sdk/link/wire/QelLog.h"

namespace {

constexpr size_t kPoolSize = 5;

}  // namespace

QelTaskManager::~QelTaskManager() {
  stopAll();
}

QelTaskManager::Worker* QelTaskManager::freeWorker(std::vector<Worker>& workers, QelTaskType type) {
  if (workers.empty()) return nullptr;
  if (type == QelTaskType::Shared || workers.size() == kPoolSize) return &workers.front();
  const auto free =
      std::find_if(workers.begin(), workers.end(), [](const auto& w) { return w.users == 0; });
  return free == workers.end() ? nullptr : &*free;
}

std::shared_ptr<CXPTaskIO> QelTaskManager::alloc(const std::string& name, QelTaskType type) {
  const std::lock_guard lock(mutex_);
  if (name.empty() || stopped_) return nullptr;
  std::vector<Worker>& workers = workers_[name];
  Worker* worker = freeWorker(workers, type);
  if (!worker) {
    const std::string taskName =
        type == QelTaskType::Pool ? base::format("%s_%02zu", name.c_str(), workers.size()) : name;
    worker = &workers.emplace_back(Worker{std::make_shared<CXPTaskIO>(taskName)});
  }
  ++worker->users;
  if (!worker->task->IsStarted()) worker->task->Start();
  qelDebug()("retain task. name:%s, taskname:%s, count:%d", name.c_str(),
             worker->task->GetName().c_str(), worker->users);
  return worker->task;
}

void QelTaskManager::release(const std::string& name, const std::shared_ptr<CXPTaskIO>& task) {
  std::shared_ptr<CXPTaskIO> unused;
  {
    const std::lock_guard lock(mutex_);
    const auto known = workers_.find(name);
    if (known == workers_.end()) return;
    for (Worker& worker : known->second) {
      if (worker.task != task || worker.users == 0) continue;
      if (--worker.users == 0) unused = task;
      qelDebug()("release task. name:%s, taskname:%s, count:%d", name.c_str(),
                 task->GetName().c_str(), worker.users);
    }
  }
  // Waits for the call that runs, so not under the lock.
  if (unused) unused->Stop();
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
