#pragma once

#include <cstdint>
#include <memory>

#include "sdk/runtime/CXPTaskBase.h"

/// Many timers of one object, told apart by numbers of the caller's choice. OnTimer is called on
/// the task. Setting a number again replaces its timer. Objects end on that task, or after it has
/// stopped: elsewhere a call may be under way.
class CXPTimer_MultiThread {
 public:
  static constexpr uint32_t kAll = 0xFFFFFFFF;
  using Mode = CXPTaskBase::Mode;

  CXPTimer_MultiThread();
  virtual ~CXPTimer_MultiThread();
  CXPTimer_MultiThread(const CXPTimer_MultiThread&) = delete;
  CXPTimer_MultiThread& operator=(const CXPTimer_MultiThread&) = delete;

  virtual void OnTimer(uint32_t id) = 0;

  /// Any thread. Without a task nothing happens.
  void SetTimer(const CScopePtr<CXPTaskBase>& task, base::Millis interval, uint32_t id, Mode mode);
  void KillTimer(uint32_t id);

 private:
  class Engine;
  const std::shared_ptr<Engine> engine_;
};

/// The same, bound to one task: that given, or else the one that runs at the first SetTimer.
class CXPTimer : private CXPTimer_MultiThread {
 public:
  using CXPTimer_MultiThread::kAll;
  using CXPTimer_MultiThread::Mode;

  explicit CXPTimer(CScopePtr<CXPTaskBase> task = nullptr);

  void OnTimer(uint32_t id) override = 0;

  /// Only on the bound task's thread.
  void SetTimer(base::Millis interval, uint32_t id, Mode mode);
  void KillTimer(uint32_t id);
  /// Binds another task; the timers of the old one are killed.
  void SetTimerTask(CScopePtr<CXPTaskBase> task);

 private:
  CScopePtr<CXPTaskBase> task_;
};
