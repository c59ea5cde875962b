#include "sdk/webnet/core/device/RXInfo.h"

#include "base/Clock.h"
#include "base/RandomSource.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/net/NetworkFacts.h"

namespace webnet {

double nowSeconds() {
  return static_cast<double>(base::clock().wallMs()) / 1000;
}

QString setting(const char* name) {
  return platform::deploymentText(std::string("webnet.") + name);
}

namespace RXInfo {
namespace {

QString kept(const QString& key, QString (*make)()) {
  const auto& defaults = platform::UserDefaults::standard();
  if (const QString text = defaults->text(key); !text.isEmpty()) return text;
  const QString made = make();
  if (!made.isEmpty()) defaults->set(key, made);
  return made;
}

QString keptVendorId(const QString& key) {
  const QString identifier = kept(key, IDFV);
  return identifier.isEmpty() ? getLatestCachedUUID() : identifier;
}

}  // namespace

QString PUVForV23() {
  const auto device = platform::DeviceFacts::current();
  const auto pixels = [&](int points) { return QString::number(int(points * device.screenScale)); };
  return QString(
             "QV=3&PL=IOS&RF=SDK&PR=ZOD&PP=%1&PPVN=2.0.0.0001&HUVVC=10002&DE=PHONE&VE=GA&CO=INRV"
             "&RL=%2*%3&MO=%4&CHID=50001&LCID=9751&OS=%5")
      .arg(APPN(), pixels(device.screenWidth), pixels(device.screenHeight), device.model,
           device.systemVersion);
}

QString IDFA() {
  return QStringLiteral("00000000-0000-0000-0000-000000000000");
}
QString IDFV() {
  return platform::deviceIdentifier();
}
QString APPN() {
  return platform::Bundle::main()->text("CFBundleIdentifier");
}
QString APPV() {
  return platform::Bundle::main()->text("CFBundleShortVersionString");
}

QString getLatestCachedUUID() {
  return kept("USER_DEFAULT_FOR_NRV_DEVICE_ID_LATEST_CACHED_UUID",
              [] { return QString::fromStdString(base::random().uuid()); });
}
QString getNrvVendorIdSafety() {
  return keptVendorId("USER_DEFAULT_FOR_NRV_VENDOR_ID_SAFETY");
}
QString getDeviceIdSafety() {
  return keptVendorId("USER_DEFAULT_FOR_NRV_DEVICE_ID_SAFETY");
}

int64_t getWifiAddress() {
  auto network = platform::NetworkFacts::current();
  if (network.status != platform::NetworkFacts::wifi) return 0;
  return network.bssid.remove(':').toLongLong(nullptr, 16);
}

QString getMacAddress() {
  return QStringLiteral("02:00:00:00:00:00");
}

}  // namespace RXInfo
}  // namespace webnet
