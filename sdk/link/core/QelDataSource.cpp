#include "sdk/link/core/QelDataSource.h"

#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/XpSystem.h"

using namespace QELCLOUD_PROTOCAL;

namespace {

enum NetworkStatus { unknown = 0, none = 1, mobile2g = 2, mobile3g = 3, mobile4g = 4, wifi = 5 };

}  // namespace

QelDataSource::QelDataSource(std::shared_ptr<QelLocalSystem> system)
    : localSystem(std::move(system)) {}

std::string QelDataSource::get(const std::string& key) const {
  if (!localSystem) {
    qelError()("get [%s] error. localsystem is NULL", key.c_str());
    return {};
  }
  std::map<std::string, std::string> values{{key, {}}};
  if (const int result = localSystem->get(values); result != 0) {
    qelError()("get [%s] error. ret:%d", key.c_str(), result);
    return {};
  }
  return values[key];
}

int QelDataSource::number(const std::string& key, int otherwise) const {
  std::string text;
  return get(key, text) ? static_cast<int>(xp_strtoll(text)) : otherwise;
}

int QelDataSource::networkStatus() const {
  const int status = number(KEY_NETWORK_STATUS, unknown);
  if (status < none || status > wifi) {
    qelError()("network unknown error. network:%d", status);
    return unknown;
  }
  return status;
}

std::string QelDataSource::getHomePath() const {
  return get(KEY_HOME_PATH);
}
std::string QelDataSource::getCachePath() const {
  return get(KEY_CACHE_PATH);
}
std::string QelDataSource::getDocumentPath() const {
  return get(KEY_DOCUMENT_PATH);
}
std::string QelDataSource::getDeviceId() const {
  return get(KEY_DEVICEID);
}
std::string QelDataSource::getDeviceInfo() const {
  return get(KEY_DEVICEINFO);
}
std::string QelDataSource::getWifiBssid() const {
  return get(KEY_WIFI_BSSID);
}
std::string QelDataSource::getUUID() const {
  return get(KEY_UUID);
}

int QelDataSource::getCurrentReachabilityStatus() const {
  const int status = networkStatus();
  // Rather try in vain than refuse where there may be a network.
  return status == none ? 0 : status == wifi ? 2 : 1;
}

std::string QelDataSource::getNetworkType() const {
  static constexpr const char* kNames[] = {"unknown", "none", "2g", "3g", "4g", "wifi"};
  return kNames[networkStatus()];
}

QelAPNType QelDataSource::getCurrentApn() const {
  return static_cast<QelAPNType>(number(KEY_APN, 0));
}

QelPlatform QelDataSource::getPlatform() const {
  return static_cast<QelPlatform>(number(KEY_PLATFORM, 1));
}

bool QelDataSource::isPCPlatform() const {
  const QelPlatform platform = getPlatform();
  return platform == QelPlatform::Mac || platform == QelPlatform::Windows;
}

QEL_RUNMODE QelDataSource::getRunMode() const {
  return static_cast<QEL_RUNMODE>(number(KEY_RUNMODE, 1));
}

bool QelDataSource::isBackground() const {
  return getRunMode() != QEL_RUNMODE::Foreground;
}

bool QelDataSource::get(std::map<std::string, std::string>& values) const {
  return localSystem && localSystem->get(values) == 0;
}

bool QelDataSource::get(const std::string& key, std::string& value) const {
  std::string found = get(key);
  if (found.empty()) return false;
  value = std::move(found);
  return true;
}

bool QelDataSource::get(const std::string& key, int64_t& value) const {
  std::string text;
  if (!get(key, text)) return false;
  value = xp_strtoll(text);
  return true;
}

bool QelDataSource::save(const std::map<std::string, std::string>& values) const {
  return localSystem && localSystem->save(values) == 0;
}

bool QelDataSource::save(const std::string& key, const std::string& value) const {
  return save({{key, value}});
}

bool QelDataSource::save(const std::string& key, int64_t value) const {
  return save(key, std::to_string(value));
}
