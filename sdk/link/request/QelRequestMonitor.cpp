#include "sdk/link/request/QelRequestMonitor.h"

#include "base/Clock.h"
#include "base/Format.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/wire/QelLog.h"

namespace {

constexpr int kResponsesThatProveASession = 3;

/// Never 0, which stands for "no time-out yet".
int64_t timeoutClock() {
  return base::clock().monotonicMs() / 1000 + 1;
}

}  // namespace

void QelRequestMonitor::incReqTimeoutCnt(int64_t seqNo) {
  if (firstTimeoutTime_ == 0) firstTimeoutTime_ = timeoutClock();
  lastTimeoutTime_ = timeoutClock();
  tolerated_ = int64_t{context_->configManager->commParameter.failTolerantMaxTime} * 60;
  if (!context_->sessionManager) return;
  const auto session = context_->sessionManager->watchedSession(seqNo);
  if (!session) {
    qelInfo()("Session不存在了，seqNO = %ld", seqNo);
    return;
  }
  session->incReqTimeoutCnt();
  if (session->sessionType() == QelSessionType::Renew) {
    qelInfo()("Hook过了，直接reset, seqNO = %ld", seqNo);
    context_->sessionManager->reInitSession();
    reset();
  } else if (!session->isBeingReplaced() && session->reachLimit()) {
    hook_ = Hook::requested;
    tryHookNewSession();
  }
}

void QelRequestMonitor::tryHookNewSession() {
  const auto session = context_->sessionManager->watchedSession();
  if (!session) {
    qelWarning()("当前没有可用的session，不执行hook操作");
    reset();
  } else if (session->sessionType() == QelSessionType::Renew) {
    qelWarning()("又被重复hook，session准备reset");
    context_->sessionManager->reInitSession();
    reset();
  } else {
    qelInfo()("准备hook新的请求");
    context_->sessionManager->renewCurSession(QelSessionType::Renew);
  }
}

void QelRequestMonitor::reset() {
  qelInfo()("reset CanHook var");
  hook_ = Hook::none;
  if (context_->sessionManager) context_->sessionManager->resetTimeoutCounter();
}

void QelRequestMonitor::renewSessionResult(bool success) {
  qelInfo()("hook session %s", success ? "success" : "fail");
  if (success) {
    hook_ = Hook::established;
    return;
  }
  reset();
  reportTimeoutState(-1);
  if (context_->sessionManager) context_->sessionManager->reInitSession();
}

void QelRequestMonitor::clearReqTimeoutCnt(int64_t seqNo) {
  firstTimeoutTime_ = 0;
  lastTimeoutTime_ = 0;
  const auto session =
      context_->sessionManager ? context_->sessionManager->watchedSession(seqNo) : nullptr;
  if (session) session->clearReqTimeoutCnt();
  if (hook_ == Hook::established && ++answersSinceHook_ >= kResponsesThatProveASession) {
    reportTimeoutState(answersSinceHook_);
    answersSinceHook_ = 0;
    hook_ = Hook::none;
  }
}

void QelRequestMonitor::reportTimeoutState(int answers) {
  const std::shared_ptr<QelLogin> login = context_->login();
  if (!login || !context_->statisticsReportManager) return;
  QelReport report;
  report.cmd = login->commandNames().timeoutReconnectLogCmd;
  report.ret = answers < 0 ? -11 : -10;
  report.uin = report.wid = login->getWid();
  report.uid = login->getUid();
  report.detail = base::format("reConnect reqOk:%d", answers);
  context_->statisticsReportManager->reportData(report);
}

bool QelRequestMonitor::needDisableQel() const {
  const int64_t first = firstTimeoutTime_;
  const int64_t last = lastTimeoutTime_;
  if (last == 0 || timeoutClock() - last >= tolerated_ || timeoutClock() - first <= tolerated_)
    return false;
  qelDebug()(
      "request won't use qel to send because qel is fail, currentTime %ld, failTolerantMaxTime "
      "%ld, fail time range[%ld, %ld]",
      timeoutClock(), static_cast<int64_t>(tolerated_), first, last);
  return true;
}
