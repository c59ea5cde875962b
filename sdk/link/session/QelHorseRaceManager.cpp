#include "sdk/link/session/QelHorseRaceManager.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelBaseLineTester.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

constexpr base::Millis kIdleCheck = std::chrono::seconds(5);
constexpr int64_t kWeek = 7 * 24 * 3600;

}  // namespace

QelHorseRaceManager::QelHorseRaceManager(QelContext* context)
    : context_(context), idleTimer_(context->task) {}

void QelHorseRaceManager::init() {
  context_->notificationCenter->addObserver(shared_from_this(), QelReachabilityChanged);
}

void QelHorseRaceManager::enterBackground() {
  const QelDataSource& phone = *context_->dataSource;
  if (!phone.isBackground() && !phone.isPCPlatform())
    return qelInfo()("background==false && pc == false, return.");
  if (shouldRunSession()) runWhenIdle();
}

std::string QelHorseRaceManager::lastUpdateTimeKey() const {
  const QelAPNType apn = context_->dataSource->getCurrentApn();
  if (apn != QelAPNType::wifi) return "lastIpUpdateTime__" + std::to_string(static_cast<int>(apn));
  const std::string& bssid = context_->bgIpStrategyManager->currentBssid();
  return bssid.empty() ? "" : "lastIpUpdateTime_" + bssid;
}

/// A network that is seen for the first time has just got its address from a session.
bool QelHorseRaceManager::shouldRunSession() {
  if (context_->ipStrategyManager->isNoProtocolHasLatestIP()) return false;
  context_->bgIpStrategyManager->checkApnInfoAndIPList();
  CommonParameter& settings = context_->configManager->commParameter;
  const int64_t hours = context_->ipStrategyManager->isTCPLatestIPException()
                            ? settings.noneTcpLastInterval
                            : settings.updateLastIpInterval;
  const int64_t interval = hours < 1 ? kWeek : hours * 3600;
  int32_t last = 0;
  if (!settings.lastIpTime(lastUpdateTimeKey(), last)) context_->configManager->saveConfigToFile();
  const int64_t since = base::clock().wallSeconds() - last;
  return since < 0 || since >= interval;  // the clock has been set back
}

bool QelHorseRaceManager::isIdle() const {
  return transferCount_ <= 0 && context_->requestManager->requestCount() == 0 &&
         context_->sessionManager->state() != QelSessionManagerState::Connecting;
}

void QelHorseRaceManager::runWhenIdle() {
  if (isIdle()) return start();
  qelInfo()("[后台跑马]idleCheckToRun transCnt:%d pendingRequestCount:%zu, pendingRequest:%s",
            static_cast<int>(transferCount_), context_->requestManager->requestCount(),
            context_->requestManager->pendingRequest().c_str());
  idleTimer_.once(kIdleCheck, weak_from_this(), [this] { runWhenIdle(); });
}

void QelHorseRaceManager::start() {
  if (!sessions_.empty() || context_->dataSource->getCurrentReachabilityStatus() == 0) return;
  qelInfo()("[后台跑马]开始跑马");
  succeeded_ = false;
  latestUpdated_[0] = latestUpdated_[1] = false;
  context_->bgIpStrategyManager->reload();
  runNextSession();
  if (context_->baseLineTester) context_->baseLineTester->startBaseLineTest();
}

void QelHorseRaceManager::runNextSession() {
  std::vector<IPInfoModel> candidates;
  context_->bgIpStrategyManager->getCandidateIPs(candidates, true, true);
  if (candidates.empty()) qelError()("[后台跑马]getCandidateIPs count is 0!");
  if (candidates.empty() && sessions_.empty()) return finish();
  std::vector<QelSessionPtr> batch;
  for (const IPInfoModel& model : candidates) {
    batch.push_back(
        std::make_shared<QelSession>(model, weak_from_this(), context_, ++lastSessionNo_));
  }
  // All of them first: one that fails at once asks for the next.
  sessions_.insert(sessions_.end(), batch.begin(), batch.end());
  for (const QelSessionPtr& session : batch) session->run();
}

void QelHorseRaceManager::notifySessionResult(const QelSessionPtr& session, QelSessionResult result,
                                              const std::string& serverIp) {
  const auto self = shared_from_this();
  const bool success = result == QelSessionResult::Success;
  bool& updated = latestUpdated_[session->ipModel.protocol == QelProtocol::Tcp ? 0 : 1];
  const bool first = success && !updated;
  if (success)
    qelDebug()("got one successful session %s, stop other sessions",
               session->ipModel.toString().c_str());
  context_->bgIpStrategyManager->update(
      session->ipModel, success ? QelIpStatus::Success : QelIpStatus::Fail, serverIp, first);
  session->trace.generateTrace(session->ipModel, 0, success,
                               success ? "" : "session connect error");
  updated = updated || success;
  succeeded_ = succeeded_ || success;
  std::erase(sessions_, session);
  session->close();
  runNextSession();
}

void QelHorseRaceManager::finish() {
  qelInfo()("[后台跑马]跑马完成, success:%d", succeeded_);
  context_->bgIpStrategyManager->reload();
  if (!succeeded_) return;
  CommonParameter& settings = context_->configManager->commParameter;
  settings.lastIpTimes[lastUpdateTimeKey()] = static_cast<int32_t>(base::clock().wallSeconds());
  context_->configManager->saveConfigToFile();
}

void QelHorseRaceManager::stop() {
  idleTimer_.stop();
  const auto sessions = std::exchange(sessions_, {});
  for (const QelSessionPtr& session : sessions) session->close();
  context_->bgIpStrategyManager->reload();
}

void QelHorseRaceManager::notify(const std::string&, const std::any&) {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this] {
    const QelDataSource& phone = *context_->dataSource;
    const int status = phone.getCurrentReachabilityStatus();
    if (!phone.isBackground() && !phone.isPCPlatform()) {
      return qelDebug()("[后台跑马] reach:Reachablity changed:%d, 但不在后台, runMode:%d", status,
                        static_cast<int>(phone.getRunMode()));
    }
    stop();
    qelInfo()("[后台跑马] reach:Reachablity changed:%d", status);
    if (status != 0) enterBackground();
  });
}
