#include "app/common/device/ZVUtil.h"

#include <QHash>
#include <cmath>

#include "app/common/LogModules.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/files/Coding.h"
#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Text.h"

using platform::Bundle;
using platform::DeviceFacts;

namespace {

constexpr uint64_t kDiskReserve = 64 << 20;
constexpr int kUnknownDevice = 21;

struct Model {
  const char* identifier;
  const char* name;
  int generation;
};

const Model kModels[] = {
    {"iPhone1,1", "iPhone 1G", 3},
    {"iPhone1,2", "iPhone 3G", 7},
    {"iPhone2,1", "iPhone 3GS", 8},
    {"iPhone3,1", "iPhone 4", 11},
    {"iPhone3,2", "iPhone 4", 11},
    {"iPhone3,3", "Verizon iPhone 4", 11},
    {"iPhone4,1", "iPhone 4S", 12},
    {"iPhone4,2", nullptr, 12},
    {"iPhone4,3", nullptr, 12},
    {"iPhone5,1", "iPhone 5 (GSM)", 13},
    {"iPhone5,2", "iPhone 5 (GSM+CDMA)", 13},
    {"iPhone5,3", "iPhone 5c (GSM+CDMA)", 15},
    {"iPhone5,4", "iPhone 5c (UK+Europe+Asis+China)", 15},
    {"iPhone6,1", "iPhone 5s (GSM+CDMA)", 16},
    {"iPhone6,2", "iPhone 5s (UK+Europe+Asis+China)", 16},
    {"iPhone7,2", "iPhone 6", 17},
    {"iPhone7,1", "iPhone 6 Plus", 18},
    {"iPhone8,1", "iPhone 6s", 19},
    {"iPhone8,2", "iPhone 6s Plus", 20},
    {"iPod1,1", "iPod Touch 1G", 2},
    {"iPod2,1", "iPod Touch 2G", 4},
    {"iPod3,1", "iPod Touch 3G", 5},
    {"iPod4,1", "iPod Touch 4G", 10},
    {"iPod5,1", "iPod Touch 5G", 14},
    {"iPod7,1", "iPod touch 6G", kUnknownDevice},
    {"iPad1,1", "iPad", 6},
    {"iPad2", nullptr, 9},
    {"iPad2,1", "iPad 2 (WiFi)", 9},
    {"iPad2,2", "iPad 2 (GSM)", 9},
    {"iPad2,3", "iPad 2 (CDMA)", kUnknownDevice},
    {"iPad2,4", "iPad 2 (WiFi)", kUnknownDevice},
    {"iPad2,5", "iPad Mini (WIFI)", kUnknownDevice},
    {"iPad2,6", "iPad Mini (GSM)", kUnknownDevice},
    {"iPad2,7", "iPad Mini (GSM+CDMA)", kUnknownDevice},
    {"iPad3,1", "iPad 3 (WiFi)", kUnknownDevice},
    {"iPad3,2", "iPad 3 (GSM+CDMA)", kUnknownDevice},
    {"iPad3,3", "iPad 3 (GSM)", kUnknownDevice},
    {"iPad3,4", "iPad 4 (Wifi)", kUnknownDevice},
    {"iPad3,5", "iPad 4 (GSM)", kUnknownDevice},
    {"iPad3,6", "iPad 4 (GSM+CDMA)", kUnknownDevice},
    {"iPad4,1", "iPad Air", kUnknownDevice},
    {"iPad4,2", "iPad Air", kUnknownDevice},
    {"iPad4,3", "iPad Air", kUnknownDevice},
    {"iPad5,3", "iPad Air 2", kUnknownDevice},
    {"iPad5,4", "iPad Air 2", kUnknownDevice},
    {"iPad6,7", "iPad Pro", kUnknownDevice},
    {"iPad6,8", "iPad Pro", kUnknownDevice},
    {"iPad6,3", "iPad Pro", kUnknownDevice},
    {"iPad6,4", "iPad Pro", kUnknownDevice},
    {"i386", "Simulator", 1},
    {"x86_64", "Simulator", 1},
};

const Model* currentModel() {
  const QString identifier = ZVUtil::getDeviceName();
  const auto found = std::find_if(std::begin(kModels), std::end(kModels), [&](const Model& model) {
    return identifier == QLatin1String(model.identifier);
  });
  return found == std::end(kModels) ? nullptr : found;
}

QString bundleText(const QString& key) {
  const QString text = Bundle::main()->text(key);
  return text.isNull() ? "(null)" : text;
}

struct DeviceInfo {
  const QString text = [] {
    const DeviceFacts device = DeviceFacts::current();
    return QString("m=%1&o=%2&display=%3*%4&pid=%5&ifa=%6&j=0")
        .arg(ZVUtil::getDeviceName(), ZVUtil::getSystemVersion(),
             QString::number(device.screenWidth * device.screenScale, 'f', 0),
             QString::number(device.screenHeight * device.screenScale, 'f', 0),
             bundleText("CFBundleIdentifier"), platform::deviceIdentifier());
  }();
};

double toMegabytes(std::optional<uint64_t> bytes) {
  // What cannot be read counts as plenty.
  return bytes ? static_cast<double>(*bytes) / 1024 / 1024 : static_cast<double>(INT64_MAX);
}

}  // namespace

QString ZVUtil::getDeviceName() {
  return DeviceFacts::current().model;
}

QString ZVUtil::getDevicePlatform() {
  const Model* const model = currentModel();
  return model && model->name ? QString(model->name) : getDeviceName();
}

int ZVUtil::deviceType() {
  const Model* const model = currentModel();
  return model ? model->generation : kUnknownDevice;
}

bool ZVUtil::isUserDeviceLessThan(int code) {
  return static_cast<unsigned>(deviceType()) < static_cast<unsigned>(code);
}

bool ZVUtil::isLowDevice() {
  constexpr int kLow[] = {5, 6, 8, 10, 11, 12, 14};
  return std::find(std::begin(kLow), std::end(kLow), deviceType()) != std::end(kLow);
}

QString ZVUtil::getOSName() {
  return DeviceFacts::current().systemName;
}
QString ZVUtil::getOSVersion() {
  return DeviceFacts::current().systemVersion;
}
QString ZVUtil::getSystemVersion() {
  return "iOS/" + getOSVersion();
}

double ZVUtil::systemVersion() {
  double version = 0;
  double weight = 1;
  for (const QString& part : getOSVersion().split('.')) {
    version += static_cast<double>(platform::integerValue(part)) * weight;
    weight /= 10;
  }
  return version;
}

bool ZVUtil::isUserSystemVersionLessThan(float version) {
  return static_cast<float>(systemVersion()) < version;
}
QString ZVUtil::getAppVersion() {
  return CloudDeviceManager::appVersionAndBuild();
}
QString ZVUtil::getBundleID() {
  return Bundle::main()->text("CFBundleIdentifier");
}

bool ZVUtil::isInternalBuild() {
  return Bundle::main()->text("Market version") == "BLX";
}

QString ZVUtil::getMacAddress() {
  const QByteArray identity = md5Data(platform::deviceIdentifier()).left(6);
  return QString::fromLatin1(identity.toHex(':')).toUpper();
}

QString ZVUtil::getDeviceInfo() {
  return base::shared<DeviceInfo>()->text;
}

QString ZVUtil::getPUV() {
  return QStringList{"V1",
                     DeviceFacts::current().isPad ? "IPD" : "IPH",
                     "ZV",
                     CloudDeviceManager::appPuvVersion(),
                     CloudDeviceManager::appBuildVersion(),
                     bundleText("Market version"),
                     bundleText("Channel version")}
      .join('_');
}

uint64_t ZVUtil::freeDiskSpace() {
  if (const auto bytes = platform::files::freeBytes(platform::documentsFolder())) return *bytes;
  platform::logError(kModuleNone, "Get disk free space error");
  return UINT32_MAX;
}

bool ZVUtil::isFreeDiskSpaceEnough(uint64_t size) {
  const uint64_t free = freeDiskSpace();
  return free > kDiskReserve && free - kDiskReserve > size;
}

double ZVUtil::availableMemory() {
  return toMegabytes(platform::freeMemoryBytes());
}
double ZVUtil::usedMemory() {
  return toMegabytes(platform::usedMemoryBytes());
}

QString ZVUtil::getUUID() {
  return QString::fromStdString(base::random().uuid());
}

QSizeF ZVUtil::dimensionOfDeviceScreen(int type, double scale) {
  static const QList<QSizeF> screens{{320, 480}, {320, 568}, {375, 667}, {414, 736}, {768, 1024}};
  return type >= 0 && type < screens.size() ? screens[type] * scale : QSizeF(0, 0);
}

const QList<QSizeF>& ZVUtil::deviceDimensions() {
  static const QList<QSizeF> sizes{dimensionOfDeviceScreen(0, 2), dimensionOfDeviceScreen(1, 2),
                                   dimensionOfDeviceScreen(2, 2), dimensionOfDeviceScreen(3, 3),
                                   dimensionOfDeviceScreen(4, 1), dimensionOfDeviceScreen(4, 2)};
  return sizes;
}

double getScreenHeight() {
  return DeviceFacts::current().screenHeight;
}

double fitScreenH(double height) {
  return std::trunc(height / 568 * getScreenHeight());
}
