#include "app/common/device/CloudNetworkUtils.h"

#include <QStringList>
#include <QVersionNumber>

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/net/NetworkFacts.h"

using platform::NetworkFacts;

namespace {

bool isOldSystem() {
  const auto version = QVersionNumber::fromString(platform::DeviceFacts::current().systemVersion);
  return version < QVersionNumber(7);
}

int64_t currentStatus() {
  return CloudDeviceManager::sharedManager()->netStatus();
}

}  // namespace

bool CloudNetworkUtils::isWifi() {
  return currentStatus() == NetworkFacts::wifi;
}
bool CloudNetworkUtils::is3G() {
  return currentStatus() == NetworkFacts::cellular;
}
bool CloudNetworkUtils::isNetworkEnable() {
  return currentStatus() != NetworkFacts::none;
}

QString CloudNetworkUtils::currentNetworkTypeDescription() {
  const auto device = CloudDeviceManager::sharedManager();
  switch (device->netStatus()) {
    case NetworkFacts::none:
      return "无网络";
    case NetworkFacts::cellular:
      return device->netWork2G() ? "2G" : "3G/2G";
    case NetworkFacts::wifi:
      return "WiFi";
    default:
      return {};
  }
}

QString CloudNetworkUtils::noNetworkErrorDescription() {
  return "网络未连接，请检查网络后再试";
}
QString CloudNetworkUtils::noWifiWarningDescription() {
  return "当前在非WiFi网络下，点击继续可传输，但会产生流量费用";
}

uint64_t CloudNetworkUtils::getNetType() {
  return getNetTypeByStatus(currentStatus());
}

uint64_t CloudNetworkUtils::getNetTypeByStatus(int64_t status) {
  if (status == NetworkFacts::wifi) return 1;
  if (status != NetworkFacts::cellular) return 0;
  const uint64_t type = CloudDeviceManager::sharedManager()->netWorkType();
  return type >= 2 && type <= 4 ? type : 4;
}

bool CloudNetworkUtils::networkIs2G() {
  return !isOldSystem() && NetworkFacts::generationOf(NetworkFacts::current().radio) == 2;
}

uint64_t CloudNetworkUtils::networkType() {
  return networkType(currentStatus());
}

uint64_t CloudNetworkUtils::networkType(int64_t status) {
  if (status == NetworkFacts::wifi) return 1;
  if (status != NetworkFacts::cellular) return 0;
  if (isOldSystem()) {
    platform::logError(kModuleNone, "Unknow Type!");
    return 5;
  }
  const QString radio = NetworkFacts::current().radio;
  if (const uint64_t generation = NetworkFacts::generationOf(radio)) return generation;
  platform::logError(kModuleNone, "telephonyInfo.currentRadioAccessTechnology: " + radio);
  return 4;
}

uint64_t CloudNetworkUtils::getIspType() {
  return getIspType(currentStatus());
}

uint64_t CloudNetworkUtils::getIspType(int64_t status) {
  static const QList<QStringList> carriers{
      {"46000", "46002", "46007"}, {"46001", "46006"}, {"46003", "46005", "46011"}};
  if (status == NetworkFacts::wifi) return 4;
  if (status != NetworkFacts::cellular || isOldSystem()) return 0;
  const NetworkFacts facts = NetworkFacts::current();
  for (qsizetype i = 0; i < carriers.size(); ++i) {
    if (carriers[i].contains(facts.countryCode + facts.networkCode)) {
      return static_cast<uint64_t>(i) + 1;
    }
  }
  return 0;
}

uint64_t CloudNetworkUtils::getConfigNetType() {
  static const QStringList names{"正式环境", "开发环境", "测试环境"};
  const int64_t stored = CloudUserDefaultsUtils::integerForKey("zvSettingNetMode");
  const int64_t type = stored == 1 || stored == 2 ? stored : 0;
  platform::logDebug(kModuleNone, QString("当前的网络环境为 %1-%2").arg(type).arg(names[type]));
  return static_cast<uint64_t>(type);
}
