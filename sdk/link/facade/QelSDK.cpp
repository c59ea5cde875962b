#include "sdk/link/facade/QelSDK.h"

#include "platform/foundation/Deployment.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/Alert.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/facade/QelLoggerWrapper.h"
#include "sdk/link/facade/QelOCDataSource.h"
#include "sdk/link/facade/login/QelAuthexManagerImpl.h"
#include "sdk/link/facade/login/QelBaseLoginManager.h"
#include "sdk/link/facade/login/QelLoginResourceManager.h"
#include "sdk/link/facade/login/QelMigrationManager.h"
#include "sdk/link/facade/login/QelOAuthLoginManagerImpl.h"
#include "sdk/link/facade/login/QelWidLoginManagerImpl.h"
#include "sdk/link/facade/phone/NewQelNetworkHelper.h"
#include "sdk/link/facade/phone/QelKeychainUserPass.h"
#include "sdk/link/facade/phone/QelNotificationObserver.h"
#include "sdk/link/session/QelWifiAuthManager.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "sdk/link/wire/QelLog.h"

namespace {

constexpr double kDebugAlertSeconds = 2;

class QelStatusChangeCallbackForBlock final : public QelStatusChangeCallback {
 public:
  explicit QelStatusChangeCallbackForBlock(std::function<void(int)> block)
      : block_(std::move(block)) {}
  void didQelStatusChanged(QelStatus, QelStatus now) override { block_(static_cast<int>(now)); }

 private:
  const std::function<void(int)> block_;
};

class PortalAnnouncer final : public QelWifiAuthCallback {
 public:
  void didWifiNeedAuth() override {
    qelError()("[QelWifiAuthMgr] postWifiAuthEvent");
    platform::NotificationCenter::shared()->postLater(kQelNeedWifiAuth);
  }
};

AppInfo coreForm(const QelAppInfo& info) {
  return {.appId = static_cast<int32_t>(info.appId),
          .appType = static_cast<int32_t>(info.appType),
          .appName = info.appName.toStdString(),
          .appVersion = info.appVersion.toStdString(),
          .puv = info.puv.toStdString(),
          .releaseVersion = info.releaseVersion.toStdString(),
          .deviceInfo = info.deviceInfo.toStdString(),
          .channel = info.channel.toStdString()};
}

std::shared_ptr<QelBaseLoginManager> makeManager(QelLoginType type,
                                                 const std::shared_ptr<QelUniversalSDK>& core,
                                                 int32_t appID) {
  switch (type) {
    case QelLoginType::Nonlogin:
    case QelLoginType::Anonymous:
      return std::make_shared<QelBaseLoginManager>(core);
    case QelLoginType::Authex:
      return QelAuthexManagerImpl::make(core, appID);
    case QelLoginType::Gabblo:
    case QelLoginType::KX:
      return std::make_shared<QelOAuthLoginManagerImpl>(core);
    case QelLoginType::WID:
      return std::make_shared<QelWidLoginManagerImpl>(core);
    default:
      return nullptr;
  }
}

QStringList textsOf(const std::vector<std::string>& texts) {
  QStringList converted;
  for (const std::string& text : texts) converted << QString::fromStdString(text);
  return converted;
}

int64_t carrierType(const std::string& code) {
  return NewQelNetworkHelper::carrierStringToType(QString::fromStdString(code));
}

bool isOnWifi() {
  return platform::NetworkFacts::current().status == platform::NetworkFacts::wifi;
}

}  // namespace

QelSDK::QelSDK() : wifiAuthCallback_(std::make_shared<PortalAnnouncer>()) {
  parts_.set({.core = std::make_shared<QelUniversalSDK>()});
}

QelSDK::~QelSDK() = default;

// ---- Set-up and state.

void QelSDK::setAppInfo(const QelAppInfo& info) {
  QelLoggerWrapper::sharedInstance()->log(3, QStringLiteral("appid:%1, appversion:%2, apptype:%3")
                                                 .arg(info.appId)
                                                 .arg(info.appVersion)
                                                 .arg(info.appType));
  QelMigrationManager::migrateOldDataToResourceManager();
  NewQelNetworkHelper::sharedInstance()->updateCarrierInfo();

  const AppInfo app = coreForm(info);
  const auto fresh = std::make_shared<QelUniversalSDK>();
  const auto dataSource = std::make_shared<QelOCDataSource>();
  fresh->init(app, dataSource, *platform::deployment());
  parts_.set({.core = fresh,
              .dataSource = dataSource,
              .notificationObserver = std::make_shared<QelNotificationObserver>(fresh),
              .appID = app.appId > 0 ? app.appId : parts_.get().appID});
  // Also when the type stays: a manager belongs to one core.
  switchLoginManager(fresh->getLoginType());
  fresh->setAppInfo(app);
  if (app.appType != 0) fresh->connect();
}

void QelSDK::setLoginType(QelLoginType type) {
  if (isSetUp() && type != loginType()) switchLoginManager(type);
}

void QelSDK::switchLoginManager(QelLoginType type) {
  Parts parts = parts_.get();
  parts.core->setLoginType(type);
  parts.loginType = type;
  parts.loginManager = makeManager(type, parts.core, parts.appID);
  parts.dataSource->setLoginManager(type == QelLoginType::Authex ? parts.loginManager : nullptr);
  if (parts.loginManager) {
    parts.loginManager->setUnderlyingLoginManager(parts.core->getLoginManager());
  }
  parts_.set(std::move(parts));
}

void QelSDK::setDeviceInfo(const QString& deviceInfo) {
  core()->setDeviceInfo(deviceInfo.toStdString());
}

int QelSDK::status() const {
  return static_cast<int>(core()->getStatus());
}

void QelSDK::setStatusCallback(std::function<void(int)> callback) {
  core()->setStatusChangeCallback(
      std::make_shared<QelStatusChangeCallbackForBlock>(std::move(callback)));
}

void QelSDK::setApplicationState(int32_t state) {
  using QELCLOUD_PROTOCAL::QEL_RUNMODE;
  if (state == 0) core()->notifyRunMode(QEL_RUNMODE::Foreground);
  if (state == 1) core()->notifyRunMode(QEL_RUNMODE::Background);
}

void QelSDK::startQelConnection() {
  qelInfo()("startQelConnection");
  core()->connect();
}

void QelSDK::reset(bool reconnect) {
  core()->reset(reconnect);
}

void QelSDK::startTransferData() {
  core()->startTransferData();
}

void QelSDK::stopTransferData() {
  core()->stopTransferData();
}

void QelSDK::startWifiAuth() {
  core()->setWifiAuthCallback(wifiAuthCallback_);
  core()->startWifiAuth();
}

// ---- The network.

QStringList QelSDK::urlWhiteList() const {
  return textsOf(core()->urlWhiteList());
}

QStringList QelSDK::urlBlackList() const {
  return textsOf(core()->urlBlackList());
}

bool QelSDK::needDisableQel() const {
  return core()->needDisableQel();
}

int64_t QelSDK::getQelCarrierType() const {
  if (!isSetUp()) return 0;
  const int64_t type =
      isOnWifi() ? getWifiCarrierType() : NewQelNetworkHelper::sharedInstance()->getCarrierType();
  return type != 0 ? type : getWWANCarrierTypeWithClientInfo();
}

int64_t QelSDK::getWifiCarrierType() const {
  return isOnWifi() ? carrierType(core()->getWifiCarrier()) : 0;
}

int64_t QelSDK::getWWANCarrierTypeWithClientInfo() const {
  return carrierType(core()->getWWANCarrierByClientInfo());
}

void QelSDK::setFreeIPListForApn(int64_t apn, const QList<QelBasicIPInfo>& servers) {
  std::vector<IpInfo> addresses;
  for (const QelBasicIPInfo& server : servers) {
    addresses.push_back({.ip = server.ip.toStdString(), .port = server.port});
  }
  core()->setFreeIP(addresses, static_cast<QelAPNType>(apn));
}

void QelSDK::setHttpProxy(const QString& host, uint16_t port, const QString& user,
                          const QString& password) {
  core()->setHttpProxy(host.toStdString(), port, user.toStdString(), password.toStdString());
}

void QelSDK::setHttpOnly(bool httpOnly) {
  core()->setHttpOnly(httpOnly, true);
}

void QelSDK::ipSpeedTest(int32_t interval, int32_t failInterval) {
  core()->ipSpeedTest(std::chrono::seconds(interval), std::chrono::seconds(failInterval));
}

QStringList QelSDK::getDetectIPArray() const {
  std::vector<std::string> addresses;
  core()->getDetectIPArray(addresses);
  return textsOf(addresses);
}

int32_t QelSDK::getSocketMaxSeg1() const {
  return core()->getSocketMaxSeg1();
}

int32_t QelSDK::getSocketMaxSeg2() const {
  return core()->getSocketMaxSeg2();
}

int32_t QelSDK::getSocketMaxSeg3() const {
  return core()->getSocketMaxSeg3();
}

// ---- For developers.

void QelSDK::setDebugIP(const QString& ip, uint16_t port) {
  if (!isSetUp()) return;
  if (!ip.isEmpty()) {
    const auto alert = ui::Alert::make(
        "来自QelSDK的提醒", QStringLiteral("您当前已经设置了以下开发IP:%1:%2").arg(ip).arg(port));
    alert->show();
    platform::Queue::main().after(kDebugAlertSeconds, [alert] { alert->close(); });
  }
  core()->setDevModeIp(ip.toStdString(), port);
}

void QelSDK::setTestIp(const QString& ip, uint16_t port, bool httpOnly) {
  core()->setDevModeIp(ip.toStdString(), port, httpOnly);
}

void QelSDK::setAutoTestMode(bool enable) {
  core()->setAutoTestMode(enable);
}

void QelSDK::removeConfigFile() {
  platform::files::remove(QelOCDataSource::getDocumentPath() + "/config.xml");
}

void QelSDK::clearAllLoginResource() {
  using namespace QELCLOUD_PROTOCAL;
  QelLoginResourceManager::sharedInstance()->clearAllLoginResource();
  for (const std::string& key :
       {KEY_QELCLOUD_UID, KEY_QELCLOUD_WID, KEY_QELCLOUD_B2KEY, KEY_QELCLOUD_B2}) {
    QelKeychainUserPass::remove(QString::fromStdString(key));
  }
}
