#include "sdk/runtime/CXPTimer.h"

#include <map>
#include <mutex>

#include "sdk/runtime/XpLog.h"

/// Lives on while a call of a timer is queued, and then finds no owner.
class CXPTimer_MultiThread::Engine : public std::enable_shared_from_this<Engine> {
 public:
  explicit Engine(CXPTimer_MultiThread* owner) : owner_(owner) {}

  void Set(const CScopePtr<CXPTaskBase>& task, base::Millis interval, uint32_t id, Mode mode) {
    std::lock_guard lock(mutex_);
    if (const auto old = timers_.find(id); old != timers_.end()) Forget(old);
    const uint64_t serial = ++lastSerial_;
    CScopeCall call([self = shared_from_this(), id, serial] { self->Fire(id, serial); });
    const uint32_t callId = CXPTaskBase::PushDelayTask(task, std::move(call), interval, mode);
    timers_[id] = {task, callId, serial, mode};
  }

  void Kill(uint32_t id) {
    std::lock_guard lock(mutex_);
    if (id == kAll) {
      while (!timers_.empty()) Forget(timers_.begin());
    } else if (const auto timer = timers_.find(id); timer != timers_.end()) {
      Forget(timer);
    }
  }

  void Leave() {
    Kill(kAll);
    std::lock_guard lock(mutex_);
    owner_ = nullptr;
  }

 private:
  struct Timer {
    std::weak_ptr<CXPTaskBase> task;
    uint32_t callId;
    uint64_t serial;  // tells a late call of an old timer from the one that replaced it
    Mode mode;
  };
  using Timers = std::map<uint32_t, Timer>;

  void Forget(Timers::iterator timer) {
    if (const auto task = timer->second.task.lock()) {
      CXPTaskBase::CancelTask(task, timer->second.callId);
    }
    timers_.erase(timer);
  }

  void Fire(uint32_t id, uint64_t serial) {
    CXPTimer_MultiThread* owner = nullptr;
    {
      std::lock_guard lock(mutex_);
      const auto timer = timers_.find(id);
      if (timer == timers_.end() || timer->second.serial != serial) {
        xpsyslog(XPLogLevel::notice, "Timer", __LINE__, "Timer not Exist [%u]", id);
        return;
      }
      if (timer->second.mode == Mode::once) timers_.erase(timer);
      owner = owner_;
    }
    if (owner) owner->OnTimer(id);
  }

  std::mutex mutex_;
  Timers timers_;
  uint64_t lastSerial_ = 0;
  CXPTimer_MultiThread* owner_;
};

CXPTimer_MultiThread::CXPTimer_MultiThread() : engine_(std::make_shared<Engine>(this)) {}

CXPTimer_MultiThread::~CXPTimer_MultiThread() {
  engine_->Leave();
}

void CXPTimer_MultiThread::SetTimer(const CScopePtr<CXPTaskBase>& task, base::Millis interval,
                                    uint32_t id, Mode mode) {
  if (task) engine_->Set(task, interval, id, mode);
}

void CXPTimer_MultiThread::KillTimer(uint32_t id) {
  engine_->Kill(id);
}

CXPTimer::CXPTimer(CScopePtr<CXPTaskBase> task) : task_(std::move(task)) {}

void CXPTimer::SetTimer(base::Millis interval, uint32_t id, Mode mode) {
  if (!task_) task_ = CXPTaskBase::GetCurrentTask();
  if (!task_) {
    xpsyslog(XPLogLevel::error, "Timer", __LINE__, "SetTimer Fail, Task = NULL");
    return;
  }
  if (!task_->IsCurrent()) {
    xpsyslog(XPLogLevel::error, "Timer", __LINE__, "SetTimer fail, in other thread than [%s]",
             task_->GetName().c_str());
    return;
  }
  CXPTimer_MultiThread::SetTimer(task_, interval, id, mode);
}

void CXPTimer::KillTimer(uint32_t id) {
  CXPTimer_MultiThread::KillTimer(id);
}

void CXPTimer::SetTimerTask(CScopePtr<CXPTaskBase> task) {
  if (task == task_) return;
  KillTimer(kAll);
  task_ = std::move(task);
}
