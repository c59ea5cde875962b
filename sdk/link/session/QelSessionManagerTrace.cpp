#include "sdk/link/session/QelSessionManagerTrace.h"

#include "base/Format.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/session/QelSession.h"
#include "sdk/link/session/SessionReport.h"
#include "sdk/link/wire/QelLog.h"

void QelSessionManagerTrace::sessionRun() {
  reported_ = false;
  succeeded_ = false;
  traceCount_ = 0;
  endMs_ = 0;
  sessionLines_.clear();
  model_.reset();
  startMs_ = base::clock().monotonicMs();
}

void QelSessionManagerTrace::logSetting(QelSession& session) {
  model_ = session.ipModel;
  session.trace.first = std::exchange(firstConnect_, false);
}

void QelSessionManagerTrace::logSessionSuccess(QelSession& session) {
  finishSession(session, true, "");
}

void QelSessionManagerTrace::logSessionError(QelSession& session, const std::string& message) {
  finishSession(session, false, message);
}

void QelSessionManagerTrace::finishSession(QelSession& session, bool success,
                                           const std::string& message) {
  if (!succeeded_) endMs_ = base::clock().monotonicMs();
  succeeded_ = succeeded_ || success;
  lastErrorCode_ = success ? 0 : 50'000 + session.trace.connectError();
  sessionLines_ += session.trace.generateTrace(session.ipModel, ++traceCount_, success, message);
  sessionLines_ += "\r\n";
}

void QelSessionManagerTrace::sessionRunFinish(const QelSession* session, bool cdnTestOk) {
  if (!succeeded_) {
    sessionLines_ = base::format("cdn_test=%d;", cdnTestOk) + sessionLines_;
    return openSessionFail();
  }
  consecutiveFailCount_ = 0;
  if (std::exchange(reported_, true)) return;
  const std::string ip = session ? session->ipModel.ip : "";
  const uint16_t port = session ? session->ipModel.port : 0;
  report({.ret = successCode(),
          .tmcost = tookMs(),
          .serverip = ip,
          .port = port,
          .detail = sessionLines_});
  reportTime(successCode(), ip, port);
}

void QelSessionManagerTrace::resetAPNFirstReport() {
  timeReportDue_ = true;
  firstConnect_ = true;
  consecutiveFailCount_ = 0;
}

/// The kind of address that was tried last, and whether it was tried in the background.
int QelSessionManagerTrace::successCode() const {
  const bool background =
      context_->dataSource->getRunMode() == QELCLOUD_PROTOCAL::QEL_RUNMODE::Background;
  return QelSessionTrace::cIpCode(model_.type) + (background ? 80 : 70);
}

int QelSessionManagerTrace::tookMs() const {
  return static_cast<int>(endMs_ - startMs_);
}

void QelSessionManagerTrace::report(const QelReport& event) {
  const bool foreground = !context_->dataSource->isBackground();
  reportSessionEvent(
      *context_,
      foreground ? &QelCommandNames::openSessionLogCmd : &QelCommandNames::openSessionBgLogCmd,
      event);
}

/// Once for each network. A race that took too long counts as neither won nor lost.
void QelSessionManagerTrace::reportTime(int result, const std::string& ip, uint16_t port) {
  if (!std::exchange(timeReportDue_, false)) return;
  const CommonParameter& settings = context_->configManager->commParameter;
  const bool late =
      base::Millis(tookMs()) > settings.seconds(&CommonParameter::openSessionTimeCost);
  if (late) result = result >= 0 ? -1 : -2;
  qelInfo()("openSessionTimeReportLog... timecost %d毫秒, ret %d", tookMs(), result);
  reportSessionEvent(*context_, &QelCommandNames::openSessionTimeLogCmd,
                     {.ret = result, .tmcost = tookMs(), .serverip = ip, .port = port});
}

void QelSessionManagerTrace::openSessionFail() {
  if (std::exchange(reported_, true)) return;
  QelReport race{.ret = -successCode(),
                 .tmcost = tookMs(),
                 .serverip = model_.ip,
                 .port = model_.port,
                 .detail = sessionLines_};
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) return reportNotReachable(race);
  ++consecutiveFailCount_;
  lostRaces_.push_back({std::move(race), lastErrorCode_});
  if (internetCheck_) return;
  // Is it us or the whole network? The next races may be lost, too, before that is known.
  const auto check = std::make_shared<qel::CdnImageProbe>(
      context_, base::Millis(10'000), [this](int result) { reportLostRaces(result == 0); });
  internetCheck_ = check;
  check->start();
}

void QelSessionManagerTrace::reportLostRaces(bool hasInternet) {
  internetCheck_ = nullptr;
  for (auto& [race, errorCode] : std::exchange(lostRaces_, {})) {
    if (!hasInternet) {
      reportNotReachable(race);
      continue;
    }
    qelInfo()("OpenSession fail result:%d timecost:%d", race.ret, race.tmcost);
    race.ret = errorCode;
    report(race);
  }
}

void QelSessionManagerTrace::reportNotReachable(const QelReport& race) {
  qelError()("当前网络不能，上报notReachable的错误命令, code:%d", race.ret);
  qelError()("OpenSession(NotReachable) result:%d timecost:%d", race.ret, race.tmcost);
  reportSessionEvent(*context_, &QelCommandNames::notReachableLogCmd, race);
}
