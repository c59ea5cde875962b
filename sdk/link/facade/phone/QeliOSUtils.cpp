#include "sdk/link/facade/phone/QeliOSUtils.h"

#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/link/facade/phone/NewQelNetworkHelper.h"
#include "sdk/link/facade/phone/QelKeychainUserPass.h"
#include "sdk/link/universal/QelUniversalSDK.h"

using platform::DeviceFacts;
using platform::NetworkFacts;

QString QeliOSUtils::fetchWifiBSSID() {
  const QString bssid = NetworkFacts::current().bssid;
  return bssid.isEmpty() ? QString() : bssid;
}

int QeliOSUtils::getApn() {
  const bool isWifi = NetworkFacts::current().status == NetworkFacts::wifi;
  return isWifi ? static_cast<int>(QelAPNType::wifi) : getISP();
}

int QeliOSUtils::getISP() {
  const NewQelCarrierInfo carrier = NewQelNetworkHelper::sharedInstance()->carrierInfo();
  return static_cast<int>(QelUniversalSDK::code2Apn(static_cast<int>(carrier.mccNum),
                                                    static_cast<int>(carrier.mncNum)));
}

int QeliOSUtils::getNetworkType() {
  const NetworkFacts network = NetworkFacts::current();
  if (network.status == NetworkFacts::none) return 1;
  if (network.status == NetworkFacts::wifi) return 5;
  const int generation = NetworkFacts::generationOf(network.radio);
  return generation == 0 ? 3 : generation;
}

QString QeliOSUtils::GRUDID() {
  static const QStringList keys{"GRUDID", "kUUIDStringKeyChainKey"};
  for (const QString& key : keys) {
    const QString kept = QelKeychainUserPass::load(key).toString();
    if (!kept.isEmpty()) return kept;
  }
  const QString made = platform::deviceIdentifier();
  for (const QString& key : keys) QelKeychainUserPass::save(key, made);
  return made;
}

QString QelDeviceInfo::getDeviceInfo() {
  const DeviceFacts device = DeviceFacts::current();
  const auto pixels = [&](int points) {
    return QString::number(points * device.screenScale, 'f', 0);
  };
  return QStringLiteral("model=%1&os=%2&display=%3*%4&pid=%5")
      .arg(device.model, getSystemVersion(), pixels(device.screenWidth),
           pixels(device.screenHeight), getBundleID());
}

QString QelDeviceInfo::getDeviceName() {
  return DeviceFacts::current().model;
}

QString QelDeviceInfo::getSystemVersion() {
  return "iOS/" + DeviceFacts::current().systemVersion;
}

QString QelDeviceInfo::getBundleID() {
  return platform::Bundle::main()->text("CFBundleIdentifier");
}
