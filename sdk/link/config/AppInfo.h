#pragma once

#include <cstdint>
#include <string>

#include "sdk/link/config/Serializable.h"

/// What the application says of itself when it starts the link.
struct AppInfo {
  int32_t appId = 0;
  /// 0 to 3; chooses the access domain and the built-in backup addresses.
  int32_t appType = 3;
  std::string appKey;
  std::string appName;
  std::string appVersion;
  /// The client identification string.
  std::string puv;
  std::string releaseVersion;
  std::string buildVersion;
  std::string deviceInfo;
  std::string channel;

  static constexpr auto fields() {
    return std::tuple(Field{"appId", &AppInfo::appId}, Field{"appType", &AppInfo::appType},
                      Field{"appKey", &AppInfo::appKey}, Field{"appName", &AppInfo::appName},
                      Field{"appVersion", &AppInfo::appVersion}, Field{"puv", &AppInfo::puv},
                      Field{"releaseVersion", &AppInfo::releaseVersion},
                      Field{"buildVersion", &AppInfo::buildVersion},
                      Field{"deviceInfo", &AppInfo::deviceInfo},
                      Field{"channel", &AppInfo::channel});
  }
};
