#include "sdk/link/core/QelTimer.h"

#include "base/Clock.h"
#include "sdk/link/wire/QelLog.h"

QelTimer::QelTimer(const std::shared_ptr<QelTimerCallback>& callback, int64_t timerId)
    : callback_(callback), timerId_(timerId) {}

QelTimer::~QelTimer() {
  CXPTimer_MultiThread::KillTimer(kAll);
}

void QelTimer::SetTimerTask(CScopePtr<CXPTaskBase> task) {
  task_ = std::move(task);
}

void QelTimer::SetTimer(base::Millis interval, uint32_t slot, Mode mode) {
  startTimeMs_ = base::clock().monotonicMs();
  intervalMs_ = interval.count();
  CXPTimer_MultiThread::SetTimer(task_, interval, slot, mode);
}

void QelTimer::KillTimer(uint32_t slot) {
  CXPTimer_MultiThread::KillTimer(slot);
}

void QelTimer::OnTimer(uint32_t) {
  fired_ = true;
  if (const std::shared_ptr<QelTimerCallback> callback = callback_.lock()) {
    callback->OnTimer(timerId_, this);
  } else {
    qelError()("callback ptr is already release!");
  }
}
