#include "app/common/device/CloudDeviceManager.h"

#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/NetworkFacts.h"

using platform::Bundle;
using platform::DeviceFacts;
using platform::NetworkFacts;

namespace {

constexpr double kRefreshSeconds = 3;

/// One of the numbers between the dots; 0 when missing.
int64_t partOf(const QString& version, int place) {
  return platform::integerValue(version.section('.', place, place));
}

/// A system version of more than three parts is none that we understand.
int64_t systemPartOf(const QString& version, int place) {
  return version.count('.') > 2 ? 0 : partOf(version, place);
}

}  // namespace

const std::shared_ptr<CloudDeviceManager>& CloudDeviceManager::sharedManager() {
  return base::shared<CloudDeviceManager>();
}

CloudDeviceManager::CloudDeviceManager()
    : deviceID(platform::deviceIdentifier()),
      platform(ZVUtil::getDevicePlatform()),
      zelvarVersionString(Bundle::main()->text("CFBundleShortVersionString")),
      zelvarMainVersion(partOf(zelvarVersionString, 0)),
      zelvarSubVersion(partOf(zelvarVersionString, 1)),
      zelvarFixVersion(partOf(zelvarVersionString, 2)),
      zelvarBuildVersion(platform::integerValue(Bundle::main()->text("CFBundleVersion"))),
      deviceVersionString(DeviceFacts::current().systemVersion),
      deviceMajorVersion(systemPartOf(deviceVersionString, 0)),
      deviceMinorVersion(systemPartOf(deviceVersionString, 1)),
      deviceMicroVersion(systemPartOf(deviceVersionString, 2)),
      deviceFullInfo(deviceVersionString + '-' + platform),
      screen_scale(DeviceFacts::current().screenScale),
      netWork2G_(CloudNetworkUtils::networkIs2G()) {
  const auto refresh = [this] { refreshNetworkStatus(); };
  refreshQueue_.async([this] { readNetwork(); });
  networkScanTimer_.repeat(kRefreshSeconds, refresh);
  for (const QString& event :
       {platform::kNetworkFactsChanged, platform::kApplicationWillEnterForeground}) {
    observer_.observe(event, [refresh](const auto&) { refresh(); });
  }
}

CloudDeviceManager::~CloudDeviceManager() {
  refreshQueue_.stop();
}

void CloudDeviceManager::refreshNetworkStatus() {
  if (platform::isMainThread()) return refreshQueue_.async([this] { readNetwork(); });
  refreshQueue_.sync([this] { readNetwork(); });
}

void CloudDeviceManager::readNetwork() {
  const int64_t status = NetworkFacts::current().status;
  const int64_t old = netStatus_.exchange(status);
  if (status == NetworkFacts::cellular) {
    netWork2G_ = CloudNetworkUtils::networkIs2G();
    netWorkType_ = CloudNetworkUtils::networkType(status);
    netIspType_ = CloudNetworkUtils::getIspType(status);
  }
  if (old != status) networkStatusChangeFrom(old, status);
}

void CloudDeviceManager::networkStatusChangeFrom(int64_t old, int64_t status) {
  ZVNotification::postNotificationName(
      kCloudNetworkStatusChange, nullptr,
      QVariantMap{{kOldNetworkType, qlonglong{old}}, {kNewNetworkType, qlonglong{status}}});
}

QString CloudDeviceManager::appVersion() {
  return sharedManager()->zelvarVersionString;
}
QString CloudDeviceManager::appPuvVersion() {
  return appVersion();
}
QString CloudDeviceManager::appBuildVersion() {
  return QString::number(appCurrentVersion());
}

QString CloudDeviceManager::appDisplayVersion() {
  const auto self = sharedManager();
  return QString("%1.%2.%3(%4)")
      .arg(self->zelvarMainVersion)
      .arg(self->zelvarSubVersion)
      .arg(self->zelvarFixVersion)
      .arg(self->zelvarBuildVersion);
}

QString CloudDeviceManager::appVersionAndBuild() {
  return appVersion() + '.' + appBuildVersion();
}
int64_t CloudDeviceManager::appCurrentVersion() {
  return sharedManager()->zelvarBuildVersion;
}

QString CloudDeviceManager::appUserAgent() {
  const QStringList parts = appVersion().split('.');
  if (parts.size() != 3) return "Zelvar (iOS)";
  return QString("Zelvar (iOS; v:%1.%2; b:%3)").arg(parts[0], parts[1], parts[2]);
}

uint64_t CloudDeviceManager::freeDiskSpace() const {
  return ZVUtil::freeDiskSpace();
}
