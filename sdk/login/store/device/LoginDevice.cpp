#include "sdk/login/store/device/LoginDevice.h"

#include <QNetworkInterface>
#include <QtEndian>
#include <algorithm>

#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Text.h"
#include "sdk/login/store/log/ErrorLogReport.h"
#include "sdk/login/wire/Primitives.h"

namespace {

constexpr int kFirstSystemWithVendorId = 7;

struct Model {
  const char* machine;
  const char* name;
  bool isTooSlowToLog = false;
};

constexpr Model kModels[] = {
    {"iPad1,1", "iPad"},
    {"iPad2,1", "iPad2"},
    {"iPad3,1", "iPad3"},
    {"iPad4,1", "iPad4"},
    {"iPhone1,1", "iPhone 1G", true},
    {"iPhone1,2", "iPhone 3G", true},
    {"iPhone2,1", "iPhone 3GS", true},
    {"iPhone3,1", "iPhone 4"},
    {"iPhone3,3", "iPhone 4"},
    {"iPhone4,1", "iPhone 4S"},
    {"iPod1,1", "iPod Touch 1G", true},
    {"iPod2,1", "iPod Touch 2G", true},
    {"iPod3,1", "iPod Touch 3G", true},
    {"iPod4,1", "iPod Touch 4G", true},
    {"i386", "iPhone Simulator"},
    {"x86_64", "IMAC"},
};

QString getDeviceVersion(const QString& machine, ReadFailures& failures) {
  const Model* const model =
      std::ranges::find_if(kModels, [&](const Model& row) { return machine == row.machine; });
  if (model == std::end(kModels)) return machine.isEmpty() ? "unknow" : machine;
  if (model->isTooSlowToLog) {
    ErrorLogReport::singleton()->switchOff();
    failures |= ReadFailure::logSwitchedOff;
  }
  return model->name;
}

QString bundleText(const QString& key) {
  return platform::Bundle::main()->text(key).right(32);
}

QString firstOf(std::initializer_list<QString> texts) {
  return *std::ranges::find_if_not(texts, &QString::isEmpty);
}

}  // namespace

LoginDevice::LoginDevice(ReadFailures& failures) {
  const auto facts = platform::DeviceFacts::current();
  devType = getDeviceVersion(facts.model, failures);
  devName = facts.name;
  osName = facts.systemName;
  iosVer = facts.systemVersion;

  for (const QHostAddress& address : QNetworkInterface::allAddresses()) {
    if (address.protocol() != QAbstractSocket::IPv4Protocol || address.isLoopback()) continue;
    ipStr = address.toString();
    clientIp = qToBigEndian(address.toIPv4Address());
    break;
  }

  const QString vendorId = platform::deviceIdentifier();
  identifierIsMac = platform::integerValue(iosVer) < kFirstSystemWithVendorId;
  identifier = identifierIsMac ? vendorId.right(12) : vendorId;
  if (!vendorId.isEmpty()) sVendorID = AuthexMd5HashBuffer(vendorId.toUtf8());
  if (identifierIsMac) sMacInfo = AuthexMd5HashBuffer(identifier.toUtf8());

  appBundleVersion = bundleText("CFBundleVersion");
  appBundleShortVersionString =
      firstOf({bundleText("CFBundleShortVersionString"), appBundleVersion, "255.255.255.255"});
  appMainBundleIndentify = firstOf({bundleText("CFBundleIdentifier"), "com.marvane.authexsdk"});
  appDisplayName = bundleText("CFBundleDisplayName");

  authexWarn("%@ Build Version:%@ Build Time:%@ Log Level:%d iosVer:%@", "Authex", authexIosSdkVer,
             authexBuildTime, ErrorLogReport::singleton()->logLevel(), iosVer);
}
