#include "sdk/crash/TolmCrashModule.h"

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "platform/events/Application.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/crash/TolmCrashHandler.h"
#include "sdk/crash/TolmLog.h"
#include "sdk/crash/TolmModelBase.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/capture/TolmNSExpHandler.h"
#include "sdk/crash/capture/TolmSigHandler.h"
#include "sdk/crash/hang/TolmBlockMonitorConfigManager.h"
#include "sdk/crash/hang/TolmBlockMonitorManager.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/upload/TolmStrategyQueryHandler.h"
#include "sdk/crash/upload/TolmUserInfoUploadHandler.h"
#include "sdk/tagged/Packing.h"

namespace {

constexpr double kQueryDelaySeconds = 2;
/// The start of the app is busy, and no hang.
constexpr int64_t kMonitorDelayMs = 5000;
constexpr int64_t kShortestQueryInterval = 28'800;

TolmModelBase& model() {
  return *TolmModelBase::getDefualtAnaModel();
}

std::string describe(const tolm::Strategy& strategy) {
  std::string text = std::string(strategy.enable ? "enabled " : "disabled ") + strategy.url;
  for (const auto& [key, value] : strategy.valueMap) text += ' ' + key + '=' + value;
  return text;
}

}  // namespace

const std::shared_ptr<TolmCrashModule>& TolmCrashModule::sharedInstance() {
  return base::shared<TolmCrashModule>();
}

void TolmCrashModule::setUserEnabled(bool enabled) {
  userEnabled_ = enabled;
  enabled ? enableModule() : disableModule();
}

void TolmCrashModule::enableModule() {
  std::lock_guard lock(switching_);
  if (!userEnabled_ || isEnabled_.exchange(true)) return;
  TolmCrashHandler::sharedInstance()->installHandler();
  tolm::queue().async([] { sharedInstance()->followSwitch(); });
}

void TolmCrashModule::disableModule() {
  std::lock_guard lock(switching_);
  if (!isEnabled_.exchange(false)) return tolm::logInfo("crash module already uninstalled");
  TolmCrashHandler::sharedInstance()->uninstallHandler();
  tolm::queue().async([] { sharedInstance()->followSwitch(); });
  tolm::logInfo("crash module is disable");
}

void TolmCrashModule::checkAndEnable() {
  const auto strategy = TolmFilePersistHandler::sharedInstance()->loadCommonStrategyFile();
  if (strategy) strategy->enable ? enableModule() : disableModule();
}

void TolmCrashModule::followSwitch() {
  if (dailyTimer_) tolm::queue().cancel(std::exchange(dailyTimer_, {}));
  if (monitorStart_) tolm::queue().cancel(std::exchange(monitorStart_, {}));
  TolmBlockMonitorManager::sharedManager()->stop();
  if (!isEnabled_ || !isStarted_) return;
  initDailySummaryInfoTimer();
  if (!TolmCrashHandler::canCapture()) return;
  const int64_t waitMs =
      std::min(model().startTime + kMonitorDelayMs - base::clock().wallMs(), kMonitorDelayMs);
  monitorStart_ = tolm::queue().after(static_cast<double>(waitMs) / 1000,
                                      [] { TolmBlockMonitorManager::sharedManager()->start(); });
}

void TolmCrashModule::start() {
  isStarted_ = true;
  model().startTime = base::clock().wallMs();
  tolm::logWorking("sdk open udid: " + model().identity().openudid + ", dovra: ");
  const auto observe = [this](const QString& event, void (TolmCrashModule::*step)()) {
    observer_.observe(event, [step](const platform::Notification&) {
      tolm::queue().async([step] { (*sharedInstance().*step)(); });
    });
  };
  observe(platform::kApplicationWillEnterForeground, &TolmCrashModule::appResumed);
  observe(platform::kApplicationDidEnterBackground, &TolmCrashModule::appEnterBackground);

  const auto strategy = TolmFilePersistHandler::sharedInstance()->loadCommonStrategyFile();
  if (strategy) applyValues(strategy->valueMap);
  if (!strategy || strategy->queryEnable) {
    tolm::queue().after(strategy ? kQueryDelaySeconds : 0,
                        [] { TolmStrategyQueryHandler::sharedInstance()->startStrategyQuery(); });
  }
  checkAndEnable();
  followSwitch();
  if (!isEnabled_) return tolm::logWarning("sdk crash module is disable");
  tolm::logInfo("sdk crash module is enable");
  if (TolmUserInfoUploadHandler::sharedInstance()->checkNeedUpload()) {
    saveSummary(tolm::SummaryInfo::kAppStart, model().startTime);
  }
  TolmFilePersistHandler::sharedInstance()->deleteAllInvalidCrashes();
}

void TolmCrashModule::processStrategy(const tolm::ResponsePkg& response) {
  if (response.cmd != tolm::kStrategyQuery) return;
  const auto strategy = qelkel::unpack<tolm::Strategy>(response.sBuffer);
  if (!strategy) return;
  tolm::logInfo("sdk got common strategy: " + describe(*strategy));
  if (strategy != TolmFilePersistHandler::sharedInstance()->loadCommonStrategyFile())
    TolmFilePersistHandler::sharedInstance()->saveCommonStrategy(*strategy);
  applyValues(strategy->valueMap);
  checkAndEnable();
  followSwitch();
}

void TolmCrashModule::applyValues(const tolm::TextMap& values) {
  const int64_t interval =
      base::toNumber<int64_t>(tolm::valueOf(values, "queryInterval")).value_or(0);
  if (interval > 0) {
    TolmStrategyQueryHandler::sharedInstance()->setQueryInterval(
        interval < kShortestQueryInterval ? 86'400 : interval);
  }
  if (values.contains("isMerge")) {
    TolmCrashHandler::sharedInstance()->setExpMergeStrategy(values.at("isMerge") == "true");
  }
  TolmBlockMonitorConfigManager::sharedManager()->updateStrategy(values);
}

void TolmCrashModule::appResumed() {
  if (!isEnabled_) return;
  tolm::logInfo("#########Tolm appResumed ");
  const int64_t now = base::clock().wallMs();
  if (now - model().resumeTime.exchange(now) < 1000) return;
  checkAndUploadUserInfo();
  if (TolmCrashHandler::canCapture()) {
    TolmSigHandler::checkHandler();
    TolmNSExpHandler::checkHandler();
  }
  TolmStrategyQueryHandler::sharedInstance()->checkStrategyQuery();
}

void TolmCrashModule::appEnterBackground() {
  if (!isEnabled_) return;
  tolm::logInfo("######### appEnterBackground ");
  model().backGroundTime = base::clock().wallMs();
  TolmFilePersistHandler::sharedInstance()->persistAllUserInfoDatas();
}

void TolmCrashModule::initDailySummaryInfoTimer() {
  // Some minutes after midnight, so that not all phones call at once.
  const QDateTime now = platform::now();
  const int64_t seconds = now.secsTo(now.date().addDays(1).startOfDay(now.timeZone())) + 1 +
                          static_cast<int64_t>(base::random().below(600));
  dailyTimer_ = tolm::queue().after(static_cast<double>(seconds), [] {
    tolm::logInfo("create user info for daily using");
    const auto& module = sharedInstance();
    module->initDailySummaryInfoTimer();
    module->saveSummary(tolm::SummaryInfo::kDaily, base::clock().wallMs());
    module->checkAndUploadUserInfo();
  });
}

void TolmCrashModule::insertUserChangeSm() {
  if (!isEnabled_ || !isStarted_) return;
  tolm::logInfo("create one summary info for user change");
  saveSummary(tolm::SummaryInfo::kUserChange, base::clock().wallMs());
  TolmUserInfoUploadHandler::sharedInstance()->startUserInfoUpload();
}

void TolmCrashModule::saveSummary(tolm::SummaryInfo::StartType type, int64_t time) {
  if (!isEnabled_) return tolm::logWarning("server startegy closed Crash module, will not create");
  TolmFilePersistHandler::sharedInstance()->saveOneData({time + model().serverTimeDelta, type,
                                                         model().identity().userid,
                                                         model().processName, model().sessionId});
}

void TolmCrashModule::checkAndUploadUserInfo() {
  if (!isEnabled_) return;
  const auto& userInfo = TolmUserInfoUploadHandler::sharedInstance();
  userInfo->checkNeedUpload() ? userInfo->startUserInfoUpload()
                              : tolm::logInfo("no need to upload the user info");
}
