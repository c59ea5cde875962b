#include "sdk/runtime/CXPTaskBase.h"

#include <unistd.h>

#include <atomic>
#include <mutex>
#include <unordered_map>

#include "base/RunContext.h"
#include "base/Wait.h"
#include "sdk/runtime/TaskQueue.h"
#include "sdk/runtime/XpLog.h"

namespace {

/// Which task an executor belongs to. Threads look here until the program has ended.
class Tasks {
 public:
  static Tasks& all() {
    static Tasks& only = *std::make_unique<Tasks>().release();
    return only;
  }
  void add(const base::ExecutorPtr& executor, std::weak_ptr<CXPTaskBase> task) {
    std::lock_guard lock(mutex_);
    std::erase_if(tasks_, [](const auto& each) { return each.second.executor.expired(); });
    tasks_[executor.get()] = {executor, std::move(task)};
  }
  CScopePtr<CXPTaskBase> of(const base::Executor* executor) {
    std::lock_guard lock(mutex_);
    const auto found = tasks_.find(executor);
    // Another executor may have taken the place of one that has gone.
    const bool known = found != tasks_.end() && !found->second.executor.expired();
    return known ? found->second.task.lock() : nullptr;
  }

 private:
  struct Known {
    std::weak_ptr<base::Executor> executor;
    std::weak_ptr<CXPTaskBase> task;
  };
  std::mutex mutex_;
  std::unordered_map<const base::Executor*, Known> tasks_;
};

}  // namespace

CXPTaskBase::CXPTaskBase(std::string name)
    : queue_(std::make_shared<runtime::TaskQueue>(std::move(name))) {}

CXPTaskBase::~CXPTaskBase() {
  queue_->stop();
}

bool CXPTaskBase::Start() {
  const bool started = queue_->start([this] {
    const base::ExecutorPtr executor = MakeExecutor();
    Tasks::all().add(executor, weak_from_this());
    return executor;
  });
  if (!started) {
    xpsyslog(XPLogLevel::warning, "task", __LINE__,
             "CXPTaskBase[%s], call_ThreadId[%d], aready started!", GetName().c_str(), ::gettid());
  }
  return started;
}

bool CXPTaskBase::Stop() {
  const bool stopped = queue_->stop();
  if (!stopped) {
    xpsyslog(XPLogLevel::warning, "task", __LINE__, "CXPTaskBase[%s] has not started yet!",
             GetName().c_str());
  }
  return stopped;
}

bool CXPTaskBase::IsStarted() const {
  return queue_->isStarted();
}
const std::string& CXPTaskBase::GetName() const {
  return queue_->name;
}
bool CXPTaskBase::IsCurrent() const {
  return queue_->isCurrent();
}

CScopePtr<CXPTaskBase> CXPTaskBase::GetCurrentTask() {
  const base::Executor* const executor = base::RunContext::executor();
  return executor ? Tasks::all().of(executor) : nullptr;
}

uint32_t CXPTaskBase::PushTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call) {
  if (task) return task->queue_->push(std::move(call));
  xpsyslog(XPLogLevel::error, "task", __LINE__, "push task illegal argument!");
  return 0;
}

uint32_t CXPTaskBase::PushDelayTask(const CScopePtr<CXPTaskBase>& task, CScopeCall call,
                                    base::Millis delay, Mode mode) {
  if (task) return task->queue_->pushDelayed(std::move(call), delay, mode == Mode::repeat);
  xpsyslog(XPLogLevel::error, "task", __LINE__, "push delay illegal argument!");
  return 0;
}

bool CXPTaskBase::CancelTask(const CScopePtr<CXPTaskBase>& task, uint32_t callId) {
  if (!task || callId == 0) {
    xpsyslog(XPLogLevel::error, "task", __LINE__, "cancel task illegal argument!");
    return false;
  }
  task->queue_->cancel(callId);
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
