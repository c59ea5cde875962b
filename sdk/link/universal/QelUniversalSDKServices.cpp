// The services of the link beside connection, requests and login.

#include <tuple>

#include "base/Clock.h"
#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelKeyLog.h"
#include "sdk/link/core/QelLogUploads.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/log/ReportBody.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelHorseRaceManager.h"
#include "sdk/link/session/QelIpSpeedTestManager.h"
#include "sdk/link/session/QelWifiAuthManager.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "sdk/link/wire/QelLog.h"

namespace {

constexpr int64_t kDay = 86'400;
constexpr int64_t kLargeLog = 512'000;

bool areSame(const std::vector<IpInfo>& a, const std::vector<IpInfo>& b) {
  const auto key = [](const IpInfo& s) {
    return std::tie(s.apnType, s.ip, s.port, s.remark, s.sourceType);
  };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [&](const IpInfo& x, const IpInfo& y) { return key(x) == key(y); });
}

auto key(const XPProxy& proxy) {
  return std::tie(proxy.host, proxy.port, proxy.user, proxy.password);
}

}  // namespace

// ---- Pushes.

void QelUniversalSDK::registerRemoteNotification(const QelPushInfo& info,
                                                 std::shared_ptr<QelPushCallback> callback) {
  run([this, info, callback = std::move(callback)] {
    if (context_->requestManager->findRequestBySeqNo(pushSeqNo_)) {
      qelInfo()("pushSeqNo %ld is still exist, abort.", pushSeqNo_);
      return;
    }
    ConfigManager& config = *context_->configManager;
    config.deviceToken = info.deviceToken;
    config.pushEnabled = config.sendDeviceToken = info.enablePush;
    config.saveConfigToFile();

    QelRequestData request;
    request.type = QelRequestKind::PushRegister;
    request.seqNo = pushSeqNo_ = context_->requestManager->generateSeqNo();
    request.callback = callback;
    request.pushInfo = info;
    sendOnTask(request);
  });
}

void QelUniversalSDK::cancelPushReq() {
  run([this] { context_->requestManager->cancelRequestBySeq(std::exchange(pushSeqNo_, -1)); });
}

void QelUniversalSDK::setPushCallback(std::shared_ptr<QelPushCallback> callback) {
  run([this, callback = std::move(callback)] { context_->pushManager->setPushCallback(callback); });
}

void QelUniversalSDK::addPushListener(std::shared_ptr<QelPushListener> listener) {
  run([this, listener = std::move(listener)] { context_->pushManager->addListener(listener); });
}

void QelUniversalSDK::removePushListener(std::shared_ptr<QelPushListener> listener) {
  run([this, listener = std::move(listener)] { context_->pushManager->removeListener(listener); });
}

// ---- The server's settings.

std::weak_ptr<ConfigManager> QelUniversalSDK::getConfig() const {
  return context_ ? context_->configManager : nullptr;
}

void QelUniversalSDK::setConfigCookie(const std::string& cookie) {
  run([this, cookie] {
    context_->configManager->configCookie = cookie;
    context_->configManager->saveConfigToFile();
  });
}

void QelUniversalSDK::setGetConfigCallback(std::shared_ptr<QelGetConfigCallback> callback) {
  run([this, callback = std::move(callback)] { context_->configHandler->setCallback(callback); });
}

void QelUniversalSDK::getConfigAndSetCallback(std::shared_ptr<QelGetConfigCallback> callback) {
  setGetConfigCallback(std::move(callback));
  run([this] { context_->heartbeatManager->fireHeartbeat(QelHeartBeatScene::Periodic); });
}

void QelUniversalSDK::accReportParamter(std::map<std::string, int>& settings) const {
  runAndWait([&] {
    const CommonParameter& common = context_->configManager->commParameter;
    settings.insert({{"count", common.accReportCount},
                     {"ratio", common.accReportSamples},
                     {"interval", common.accReportInterval},
                     {"ratioError", common.accErrorReportSamples}});
  });
}

std::vector<std::string> QelUniversalSDK::urlWhiteList() const {
  std::vector<std::string> patterns;
  runAndWait([&] { patterns = context_->configManager->commParameter.urlWhiteList; });
  return patterns;
}

std::vector<std::string> QelUniversalSDK::urlBlackList() const {
  std::vector<std::string> patterns;
  runAndWait([&] { patterns = context_->configManager->commParameter.urlBlackList; });
  return patterns;
}

int QelUniversalSDK::getSocketMaxSeg1() const {
  int size = CommonParameter().socketMaxSeg1;
  runAndWait([&] { size = context_->configManager->commParameter.socketMaxSeg1; });
  return size;
}

int QelUniversalSDK::getSocketMaxSeg2() const {
  int size = CommonParameter().socketMaxSeg2;
  runAndWait([&] { size = context_->configManager->commParameter.socketMaxSeg2; });
  return size;
}

int QelUniversalSDK::getSocketMaxSeg3() const {
  int size = CommonParameter().socketMaxSeg3;
  runAndWait([&] { size = context_->configManager->commParameter.socketMaxSeg3; });
  return size;
}

// ---- The way to the server.

void QelUniversalSDK::setDevModeIp(const std::string& ip, uint16_t port) {
  run([this, ip, port] {
    IPStrategyManager& strategy = *context_->ipStrategyManager;
    if (!strategy.isDevMode && ip.empty()) return;
    strategy.isDevMode = !ip.empty();
    strategy.devIp = ip;
    strategy.devPort = port;
    strategy.reload();
    reset(true);
  });
}

void QelUniversalSDK::setDevModeIp(const std::string& ip, uint16_t port, bool httpOnly) {
  setHttpOnly(httpOnly, false);
  setDevModeIp(ip, port);
}

void QelUniversalSDK::setHttpOnly(bool httpOnly, bool reconnect) {
  run([this, httpOnly, reconnect] {
    context_->ipStrategyManager->isHttpOnly = httpOnly;
    if (reconnect) reset(true);
  });
}

void QelUniversalSDK::setFreeIP(const std::vector<IpInfo>& servers, QelAPNType apn) {
  run([this, servers, apn] {
    IpInfoCenter& center = context_->configManager->ipInfoCenter;
    if (const QelAPNType current = context_->dataSource->getCurrentApn(); apn != current) {
      qelInfo()("currentApn != apn, 只设置到配置去, currentApn:%d, apn:%d, serverIPList.size:%zu",
                static_cast<int>(current), static_cast<int>(apn), servers.size());
      center.setFreeIp(apn, servers);
      return;
    }
    std::vector<IpInfo> stored;
    center.getFreeIp(apn, stored);
    if (areSame(stored, servers)) {
      return qelInfo()("重复的ip配置, ipList.size:%zu, serverIPList.size:%zu", stored.size(),
                       servers.size());
    }
    qelInfo()("设置当前apn的ip列表，重置链接, apn:%d, serverIPList.size:%zu", static_cast<int>(apn),
              servers.size());
    context_->ipStrategyManager->hasFreeIp = !servers.empty();
    center.setFreeIp(apn, servers);
    reset(true);
  });
}

void QelUniversalSDK::setHttpProxy(const std::string& host, uint16_t port, const std::string& user,
                                   const std::string& password) {
  run([this, given = XPProxy{XPProxyType::http, host, port, user, password}] {
    if (key(given) == key(proxy_))
      return qelError()("重复的ip配置, ip:%s, port:%d", given.host.c_str(), given.port);
    proxy_ = given;
    const bool isOn = !given.host.empty() && given.port != 0;
    if (isOn) {
      XPSetGlobalProxyInfo(given.type, given.host, given.port, given.user, given.password);
    } else {
      XPSetGlobalProxyInfo(XPProxyType::none, "", 0, "", "");
    }
    // Such a proxy carries nothing but HTTP.
    context_->ipStrategyManager->isHttpOnly = isOn;
    context_->useHttpProxy = isOn;
    reset(true);
  });
}

void QelUniversalSDK::setAutoTestMode(bool enable) {
  inTestMode_ = enable;
  run([this, enable] {
    if (std::exchange(context_->configManager->autoTestMode, enable) == enable) {
      return qelInfo()("enableAutoTestMode == enable, return. enable:%d", enable);
    }
    if (enable) {
      context_->ipSpeedTestManager->startAutoTest();
    } else {
      context_->ipSpeedTestManager->stopAutoTest();
    }
  });
}

void QelUniversalSDK::ipSpeedTest(base::Millis interval, base::Millis failInterval) {
  run([this, interval, failInterval] {
    context_->ipSpeedTestManager->getTestIpList(interval, failInterval);
  });
}

void QelUniversalSDK::getDetectIPArray(std::vector<std::string>& addresses) const {
  runAndWait([&] { context_->ipStrategyManager->getDetectIPArray(addresses); });
}

std::string QelUniversalSDK::getWifiCarrier() const {
  std::string carrier;
  runAndWait([&] {
    const auto& carriers = context_->configManager->ipInfoCenter.bssid2carrier;
    const auto known = carriers.find(context_->dataSource->getWifiBssid());
    if (known != carriers.end()) carrier = known->second;
  });
  return carrier;
}

std::string QelUniversalSDK::getWWANCarrierByClientInfo() const {
  std::string carrier;
  runAndWait([&] { carrier = context_->configManager->ipInfoCenter.wwanCarrierType; });
  return carrier;
}

QelAPNType QelUniversalSDK::code2Apn(int mobileCountryCode, int mobileNetworkCode) {
  if (mobileCountryCode == 460) {
    switch (mobileNetworkCode) {
      case 0:
      case 2:
      case 7:
        return QelAPNType::cmcc;
      case 1:
      case 6:
        return QelAPNType::unicom;
      case 3:
      case 5:
      case 11:
        return QelAPNType::cmct;
    }
  }
  qelError()("未知的mcc:%d, mnc:%d", mobileCountryCode, mobileNetworkCode);
  return QelAPNType::unknow;
}

void QelUniversalSDK::setWifiAuthCallback(std::weak_ptr<QelWifiAuthCallback> callback) {
  if (context_) context_->wifiAuthManager->setCallback(std::move(callback));
}

void QelUniversalSDK::startWifiAuth() {
  if (context_) context_->wifiAuthManager->start();
}

void QelUniversalSDK::startTransferData() {
  if (context_) context_->horseRaceManager->incTransferCount();
}

void QelUniversalSDK::stopTransferData() {
  if (context_) context_->horseRaceManager->decTransferCount();
}

// ---- Reports and logs.

void QelUniversalSDK::setCommonReportInfo(const QelCommonStatisticsReportModel& info) {
  run([this, info] { context_->statisticsReportManager->setCommonReportInfo(info); });
}

void QelUniversalSDK::reportData(const QelReport& report) {
  if (context_) context_->statisticsReportManager->reportData(report);
}

void QelUniversalSDK::reportAllData(const QelReport& report) {
  if (context_) context_->statisticsReportManager->reportAllData(report);
}

void QelUniversalSDK::reportH5Data(const QelReport& report) {
  if (context_) context_->h5StatisticsReportManager->reportData(report);
}

void QelUniversalSDK::reportH5AllData(const QelReport& report) {
  if (context_) context_->h5StatisticsReportManager->reportAllData(report);
}

std::string QelUniversalSDK::keyLog() const {
  std::string text;
  runAndWait([&] { text = context_->keyLogCollector->keyLog(); });
  return text;
}

void QelUniversalSDK::setLogLevel(int level) {
  QelLogger::getInstance()->setLogLevel(level);
  qelError()("setLogLevel:%d", level);
}

int QelUniversalSDK::getLogLevel() {
  return QelLogger::getInstance()->getLogLevel();
}

void QelUniversalSDK::flushlog() {
  QelLogger::getInstance()->flush();
}

void QelUniversalSDK::clearCurLog() {
  QelLogger::getInstance()->clearCurLog();
}

void QelUniversalSDK::reportDebugLog(const std::string& title, const std::string& content,
                                     int64_t begin, int64_t end) {
  if (!context_) return;
  const int64_t now = base::clock().wallSeconds();
  if (begin == 0) {
    begin = logger_->todaysLogSize() < kLargeLog ? now - kDay : now;
  }
  LogUploadInfo info;
  info.reportBeginTime = static_cast<uint32_t>(begin);
  info.reportEndTime = static_cast<uint32_t>(end > 0 ? end : now);
  info.feedbackTitle = title;
  info.feedbackContent = content;
  uploadLog(std::move(info));
}

void QelUniversalSDK::uploadFile(const std::string& path) {
  if (!context_) return;
  LogUploadInfo info;
  info.fallbackToMail = true;
  info.filePath = path;
  uploadLog(std::move(info));
}

void QelUniversalSDK::uploadLog(LogUploadInfo info) {
  run([this, info = std::move(info)]() mutable {
    // Two wishes of one second are two uploads.
    const auto now = static_cast<uint32_t>(base::clock().wallSeconds());
    lastBatchId_ = std::max(now, lastBatchId_ + 1);
    info.batchId = lastBatchId_;
    const std::string& server = context_->configManager->commParameter.reportLogServer;
    ParseUrl("http://" + server, info.ip, info.port);
    context_->logReportManager->beginUploadLog(info);
  });
}

void QelUniversalSDK::notifyReceiveSilentPush() {
  run([this] { context_->logReportManager->notifyReceiveSilentPush(); });
}
