#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "sdk/runtime/CXPTimer.h"

class QelTimer;

class QelTimerCallback {
 public:
  virtual ~QelTimerCallback() = default;
  virtual void OnTimer(int64_t timerId, QelTimer* timer) = 0;
};

/// Calls back on a chosen task, once or again and again. Holds the callback weakly; its own number
/// lets one callback tell several timers apart. Armed and killed from any thread; destroyed on its
/// task or after the task has stopped.
class QelTimer final : private CXPTimer_MultiThread {
 public:
  using CXPTimer_MultiThread::kAll;
  using CXPTimer_MultiThread::Mode;

  QelTimer(const std::shared_ptr<QelTimerCallback>& callback, int64_t timerId);
  ~QelTimer() override;

  /// Before the timer is armed.
  void SetTimerTask(CScopePtr<CXPTaskBase> task);
  /// Arming a slot again replaces its firing.
  void SetTimer(base::Millis interval, uint32_t slot, Mode mode);
  void SetTimerOnce(base::Millis delay) { SetTimer(delay, 0, Mode::once); }
  void KillTimer(uint32_t slot = kAll);

  int64_t timerId() const { return timerId_; }
  /// It has fired at least once since it was made.
  bool fired() const { return fired_; }
  /// When it was last armed, on the monotonic clock, and for how long.
  int64_t startTimeMs() const { return startTimeMs_; }
  base::Millis interval() const { return base::Millis(intervalMs_.load()); }

 private:
  void OnTimer(uint32_t slot) override;

  const std::weak_ptr<QelTimerCallback> callback_;
  const int64_t timerId_;
  CScopePtr<CXPTaskBase> task_;
  std::atomic<bool> fired_ = false;
  std::atomic<int64_t> startTimeMs_ = 0;
  std::atomic<int64_t> intervalMs_ = 0;
};
