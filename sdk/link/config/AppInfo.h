#pragma once

#include <cstdint>
#include <string>

#include "base/FieldList.h"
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
    return base::fieldList(
        xml::Field{"appId", &AppInfo::appId}, xml::Field{"appType", &AppInfo::appType},
        xml::Field{"appKey", &AppInfo::appKey}, xml::Field{"appName", &AppInfo::appName},
        xml::Field{"appVersion", &AppInfo::appVersion}, xml::Field{"puv", &AppInfo::puv},
        xml::Field{"releaseVersion", &AppInfo::releaseVersion},
        xml::Field{"buildVersion", &AppInfo::buildVersion},
        xml::Field{"deviceInfo", &AppInfo::deviceInfo}, xml::Field{"channel", &AppInfo::channel});
  }
};
