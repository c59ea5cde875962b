#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "sdk/link/config/AddressTypes.h"
#include "sdk/link/core/QelLocalSystem.h"
#include "sdk/link/core/QelRunMode.h"

namespace QELCLOUD_PROTOCAL {

/// The keys under which the platform keeps its facts.
inline const std::string KEY_PLATFORM = "platform";
inline const std::string KEY_RUNMODE = "runmode";
inline const std::string KEY_DEVICEID = "deviceid";
inline const std::string KEY_DEVICEINFO = "deviceinfo";
inline const std::string KEY_UUID = "uuid";
inline const std::string KEY_HOME_PATH = "homepath";
inline const std::string KEY_DOCUMENT_PATH = "documentpath";
inline const std::string KEY_CACHE_PATH = "cachepath";
inline const std::string KEY_NETWORK_STATUS = "networkstatus";
inline const std::string KEY_APN = "apn";
inline const std::string KEY_WIFI_BSSID = "wifibssid";
/// Kept in the platform's secure store.
inline const std::string KEY_QELCLOUD_UID = "qelclouduid";
inline const std::string KEY_QELCLOUD_WID = "qelcloudwid";
inline const std::string KEY_QELCLOUD_B2 = "qelcloudb2";
inline const std::string KEY_QELCLOUD_B2KEY = "qelcloudb2key";

}  // namespace QELCLOUD_PROTOCAL

enum class QelPlatform : int32_t { Phone = 1, Android = 2, Mac = 3, Windows = 4 };

/// Facts of the phone and the application. Every call asks the platform anew. Any thread.
class QelDataSource {
 public:
  explicit QelDataSource(std::shared_ptr<QelLocalSystem> localSystem);

  std::string getHomePath() const;
  std::string getCachePath() const;
  std::string getDocumentPath() const;
  std::string getDeviceId() const;
  std::string getDeviceInfo() const;
  std::string getWifiBssid() const;
  /// A new one at each call.
  std::string getUUID() const;

  /// 0 none, 1 over a mobile network, 2 over Wi-Fi.
  int getCurrentReachabilityStatus() const;
  /// "none", "2g", "3g", "4g", "wifi" or "unknown".
  std::string getNetworkType() const;
  QelAPNType getCurrentApn() const;

  QelPlatform getPlatform() const;
  bool isPCPlatform() const;
  QELCLOUD_PROTOCAL::QEL_RUNMODE getRunMode() const;
  bool isBackground() const;

  /// Empty when there is none.
  std::string get(const std::string& key) const;
  bool get(std::map<std::string, std::string>& values) const;
  /// False, and the value stays as it was, when there is none.
  bool get(const std::string& key, std::string& value) const;
  bool get(const std::string& key, int64_t& value) const;
  bool save(const std::map<std::string, std::string>& values) const;
  bool save(const std::string& key, const std::string& value) const;
  bool save(const std::string& key, int64_t value) const;

  /// Stored login information and notifications to the platform go through it. May be null.
  const std::shared_ptr<QelLocalSystem> localSystem;

 private:
  int number(const std::string& key, int otherwise) const;
  int networkStatus() const;
};
