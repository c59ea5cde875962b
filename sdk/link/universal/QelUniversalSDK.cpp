#include "sdk/link/universal/QelUniversalSDK.h"

#include "base/Clock.h"
#include "base/Format.h"
#include "base/Text.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/session/QelHorseRaceManager.h"
#include "sdk/link/session/QelIpSpeedTestManager.h"
#include "sdk/link/universal/LinkAssembly.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpSystem.h"

using QELCLOUD_PROTOCAL::QEL_RUNMODE;

namespace {

constexpr size_t kLongestCommand = 256;
constexpr size_t kLargestPayload = 524'288;

void takeUnlessEmpty(std::string& kept, const std::string& given) {
  if (!given.empty()) kept = given;
}

}  // namespace

std::string QEL_SDK_PUV(QelPlatform platform, const std::string& buildType) {
  static const std::map<QelPlatform, const char*> platforms = {{QelPlatform::Phone, "IPH"},
                                                               {QelPlatform::Android, "AND"},
                                                               {QelPlatform::Mac, "MAC"},
                                                               {QelPlatform::Windows, "WPC"}};
  const auto known = platforms.find(platform);
  const std::string build = base::toLower(buildType);
  return base::format("V1_%s_CLOUDQEL_%s_1_%s_A", known == platforms.end() ? "UNK" : known->second,
                      QelUniversalSDK::kVersion,
                      build == "debug" ? "DEBUG"
                      : build == "blx" ? "BLX"
                                       : "CLOUD");
}

QelUniversalSDK::QelUniversalSDK() : logger_(QelLogger::getInstance()) {}

QelUniversalSDK::~QelUniversalSDK() {
  halfHourTimer_.reset();
  if (!context_) return;
  const auto end = [context = std::move(context_), logger = logger_] {
    context->tearDown();
    logger->flush();
  };
  if (CXPTaskBase::GetCurrentTask()) {
    // One of the link's own tasks let go of us last. It cannot wait for its own end.
    base::globalExecutor()->post(end);
  } else {
    end();
  }
}

void QelUniversalSDK::run(std::function<void()> step) {
  if (context_) CXPTaskBase::Run(context_->task, weak_from_this(), std::move(step));
}

void QelUniversalSDK::runAndWait(const std::function<void()>& step) const {
  if (context_) CXPTaskBase::RunAndWait(context_->task, context_, step);
}

void QelUniversalSDK::init(const AppInfo& given, std::shared_ptr<QelLocalSystem> localSystem,
                           const base::Deployment& deployment) {
  auto dataSource = std::make_shared<QelDataSource>(std::move(localSystem));
  AppInfo appInfo;
  appInfo.appId = given.appId;
  appInfo.appType = given.appType;
  appInfo.appName = given.appName;
  appInfo.channel = given.channel;
  appInfo.appVersion = appInfo.releaseVersion = appInfo.buildVersion = given.appVersion;
  appInfo.puv =
      given.puv.empty() ? QEL_SDK_PUV(dataSource->getPlatform(), given.channel) : given.puv;
  appInfo.deviceInfo = dataSource->getDeviceInfo();

  context_ = std::make_shared<QelContext>();
  initWithDataSource(*context_, std::move(dataSource), appInfo, deployment);
  context_->notificationCenter->addObserver(shared_from_this(), QelConnectionStatusChanged);
  context_->notificationCenter->addObserver(shared_from_this(), QelAppRunmodeChanged);
  run([this] {
    context_->configManager->saveConfigToFile();
    if (!context_->dataSource->isPCPlatform()) return;
    qelInfo()("pc platform:%d", static_cast<int>(context_->dataSource->getPlatform()));
    // A computer's program may never go to the background.
    halfHourTimer_.emplace(context_->task);
    halfHourTimer_->repeat(std::chrono::minutes(30), weak_from_this(),
                           [this] { runIdleMaintenance(); });
  });
  qelInfo()("QEL_SDK_VERSION_STR:%s", kVersion);
}

void QelUniversalSDK::setAppInfo(const AppInfo& given) {
  run([this, given] {
    AppInfo& kept = context_->configManager->appInfo;
    if (given.appId > 0) kept.appId = given.appId;
    if (given.appType > 0) kept.appType = given.appType;
    takeUnlessEmpty(kept.appName, given.appName);
    takeUnlessEmpty(kept.appVersion, given.appVersion);
    takeUnlessEmpty(kept.puv, given.puv);
    takeUnlessEmpty(kept.releaseVersion, given.releaseVersion);
    takeUnlessEmpty(kept.deviceInfo, given.deviceInfo);
    context_->configManager->saveConfigToFile();
  });
}

void QelUniversalSDK::setDeviceInfo(const std::string& deviceInfo) {
  run([this, deviceInfo] {
    context_->configManager->appInfo.deviceInfo = deviceInfo;
    context_->configManager->saveConfigToFile();
  });
}

// ---- The connection.

void QelUniversalSDK::connect() {
  run([this] { context_->sessionManager->start(); });
}

void QelUniversalSDK::connectAtOnce() {
  if (status_ == QelStatus::Ready) return;
  run([this] { context_->sessionManager->endPause(); });
}

void QelUniversalSDK::reset(bool reconnect) {
  run([this, reconnect] {
    qelInfo()("reset, reconnect = %d", reconnect);
    if (reconnect) {
      context_->sessionManager->reInitSession();
    } else {
      context_->sessionManager->clearSession(false);
    }
  });
}

void QelUniversalSDK::setStatusChangeCallback(std::shared_ptr<QelStatusChangeCallback> callback) {
  run([this, callback = std::move(callback)] { statusCallback_ = callback; });
}

bool QelUniversalSDK::needDisableQel() const {
  return context_ && status_ != QelStatus::Ready && context_->requestMonitor->needDisableQel();
}

void QelUniversalSDK::notify(const std::string& name, const std::any& payload) {
  if (name == QelConnectionStatusChanged) {
    const auto* const status = std::any_cast<std::map<std::string, int>>(&payload);
    if (status && status->contains("kQelStatus")) notifyQelStatus(status->at("kQelStatus"));
  } else if (name == QelAppRunmodeChanged) {
    const auto* const mode = std::any_cast<std::string>(&payload);
    qelDebug()("QelAppRunmodeChanged, mode:%s", mode ? mode->c_str() : "null");
    notifyRunMode(mode ? static_cast<QEL_RUNMODE>(xp_strtoll(*mode))
                       : context_->dataSource->getRunMode());
  }
}

void QelUniversalSDK::notifyQelStatus(int sessionState) {
  run([this, sessionState] {
    const auto state = static_cast<QelSessionManagerState>(sessionState);
    const std::shared_ptr<QelLogin> login = context_->login();
    const QelStatus now = state == QelSessionManagerState::NoAvail ? QelStatus::NoSession
                          : state == QelSessionManagerState::Avail && login->isEncryptKeyReady()
                              ? QelStatus::Ready
                              : QelStatus::Connecting;
    const QelStatus before = status_.exchange(now);
    const std::shared_ptr<QelStatusChangeCallback> callback = statusCallback_;
    if (before != now && callback) callback->didQelStatusChanged(before, now);
  });
}

void QelUniversalSDK::post(const std::map<std::string, std::string>& facts) {
  run([this, facts] {
    for (const auto& [key, value] : facts) {
      if (key == QELCLOUD_PROTOCAL::KEY_RUNMODE) {
        context_->notificationCenter->postNotification(QelAppRunmodeChanged, value);
      } else if (key == QELCLOUD_PROTOCAL::KEY_NETWORK_STATUS) {
        context_->notificationCenter->postNotification(QelReachabilityChanged);
      } else {
        qelDebug()("feature[%s]=%s changed, but i don't care.", key.c_str(), value.c_str());
      }
    }
  });
}

void QelUniversalSDK::notifyRunMode(QEL_RUNMODE mode) {
  run([this, mode] {
    int32_t& kept = context_->configManager->runMode;
    qelDebug()("runmode changed, old:%d, new:%d", kept, static_cast<int>(mode));
    switch (mode) {
      case QEL_RUNMODE::Foreground:
      case QEL_RUNMODE::Background:
      case QEL_RUNMODE::PowerSaving:
        break;
      default:
        qelError()("unknow runmode:%d", static_cast<int>(mode));
        return;
    }
    kept = static_cast<int32_t>(mode);
    if (mode == QEL_RUNMODE::Foreground) enterForeground();
    if (mode == QEL_RUNMODE::Background) enterBackground();
    context_->heartbeatManager->setRunMode(mode);
    if (mode == QEL_RUNMODE::PowerSaving) context_->sessionManager->clearOtherSession();
  });
}

void QelUniversalSDK::enterForeground() {
  context_->horseRaceManager->enterForeground();
  if (context_->configManager->autoTestMode) context_->ipSpeedTestManager->startAutoTest();
  QelLogger::getInstance()->willEnterForeground();
  if (context_->dataSource->isPCPlatform()) return;
  QelSessions& sessions = *context_->sessionManager;
  const int64_t now = base::clock().wallSeconds();
  const int64_t longest = context_->configManager->commParameter.resetBackgroundInterval;
  // Also when the clock has been set back since: nobody knows how long that was.
  const auto isLongAgo = [&](int64_t time) {
    return time != 0 && (now < time || now - time > longest);
  };
  // The server has given the old session up by now, although it may still look alive.
  if (isLongAgo(sessions.lastTimeEnterBackground) && isLongAgo(sessions.lastTimeSessionAvaliable) &&
      sessions.state() != QelSessionManagerState::Connecting) {
    sessions.reInitSession();
  }
}

void QelUniversalSDK::enterBackground() {
  runIdleMaintenance();
  context_->ipSpeedTestManager->stopAutoTest();
  if (!context_->dataSource->isPCPlatform()) {
    context_->sessionManager->lastTimeEnterBackground = base::clock().wallSeconds();
  }
}

void QelUniversalSDK::runIdleMaintenance() {
  context_->horseRaceManager->enterBackground();
  context_->statisticsReportManager->reportLocalData();
  context_->ipSpeedTestManager->getTestIpList({}, {});
}

// ---- Requests.

int64_t QelUniversalSDK::sendRequest(QelRequestData request) {
  const bool isReserved =
      request.command.starts_with("qel.") || request.command.starts_with("qelcloud.");
  if (!context_ || isReserved || request.command.size() > kLongestCommand ||
      request.data.size() > kLargestPayload) {
    qelError()(
        "invalid cmd. cmd:%s, command.length():%zu, PARAM_LENGTH_LIMIT:%zu, data.size:%zu, "
        "DATA_LENGTH_LIMIT:%zu",
        request.command.c_str(), request.command.size(), kLongestCommand, request.data.size(),
        kLargestPayload);
    return refuse(request, QelErrorCode::InvalidParameter);
  }
  if (inTestMode_) {
    qelError()("autotest mode error.");
    return refuse(request, QelErrorCode::InTestMode);
  }
  request.type = QelRequestKind::Transfer;
  request.seqNo = context_->requestManager->generateSeqNo();
  const int64_t seqNo = request.seqNo;
  qelDebug()("send request, seqNo:%ld, cmd:%s, data.size:%zu, timeout:%ld", seqNo,
             request.command.c_str(), request.data.size(), request.timeout.count());
  run([this, request = std::move(request)]() mutable { sendOnTask(std::move(request)); });
  return seqNo;
}

int64_t QelUniversalSDK::refuse(const QelRequestData& request, int sdkCode) const {
  if (const auto callback = std::dynamic_pointer_cast<QelTransferCallback>(request.callback)) {
    callback->didSendDataFail(0, BuildErrorInfo(sdkCode));
  }
  return sdkCode;
}

void QelUniversalSDK::sendOnTask(QelRequestData request) {
  context_->requestManager->send(
      QelRequestFactory::buildRequest(std::move(request), context_.get()));
}

int64_t QelUniversalSDK::sendB2LoginRequest(std::shared_ptr<QelGetB2Callback> callback) {
  if (!context_) return -1;
  QelRequestData request;
  request.type = QelRequestKind::B2;
  request.seqNo = context_->requestManager->generateSeqNo();
  request.callback = std::move(callback);
  run([this, request] { sendOnTask(request); });
  return request.seqNo;
}

void QelUniversalSDK::cancelRequest(int64_t seqNo) {
  if (context_) context_->requestManager->cancelRequestBySeq(seqNo);
}

void QelUniversalSDK::cancelAllRequest() {
  if (context_) context_->requestManager->cancelAllRequest();
}

// ---- The login.

void QelUniversalSDK::setLoginType(QelLoginType type) {
  runAndWait([this, type] {
    const std::shared_ptr<QelLogin> old = context_->login();
    qelInfo()("login type %s -> %s", ToString(old->loginType), ToString(type));
    if (old->loginType == type)
      return qelDebug()("context->loginManager->getLoginType() == loginType");
    context_->requestManager->failAllRequests();
    old->reset(true);
    context_->setLogin(makeLoginManager(*context_, type));
  });
}

QelLoginType QelUniversalSDK::getLoginType() const {
  return context_ ? context_->login()->loginType.load() : QelLoginType::Nonlogin;
}

std::shared_ptr<QelLoginManager> QelUniversalSDK::getLoginManager() const {
  return context_ ? std::static_pointer_cast<QelLoginManager>(context_->login()) : nullptr;
}

void QelUniversalSDK::bind(const std::string& account, std::shared_ptr<QelBindCallback> callback) {
  updateBinding(QelRequestKind::Bind, account, account, std::move(callback));
}

void QelUniversalSDK::unbind(const std::string& account,
                             std::shared_ptr<QelUnbindCallback> callback) {
  updateBinding(QelRequestKind::Unbind, "", account, std::move(callback));
}

void QelUniversalSDK::updateBinding(QelRequestKind kind, const std::string& stored,
                                    const std::string& account,
                                    std::shared_ptr<QelRequestCallback> callback) {
  run([this, kind, stored, account, callback = std::move(callback)] {
    const std::shared_ptr<QelLogin> login = context_->login();
    login->setLoginInfoByType(QelLoginInfoType::Uid, stored);
    login->storeLoginInfo();
    QelRequestData request;
    request.type = kind;
    request.seqNo = context_->requestManager->generateSeqNo();
    request.text = account;
    request.callback = callback;
    sendOnTask(request);
  });
}
