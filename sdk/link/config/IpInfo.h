#pragma once

#include <string>

#include "sdk/link/config/AddressTypes.h"
#include "sdk/link/config/Serializable.h"

/// One server address as the server or the deployment names it.
struct IpInfo {
  QelAPNType apnType = QelAPNType::undefine;
  /// Or a host name.
  std::string ip;
  uint16_t port = 0;
  std::string remark;
  QelIpType sourceType = QelIpType::Unknow;

  std::string toString() const;

  static constexpr auto fields() {
    return std::tuple(Field{"apnType", &IpInfo::apnType}, Field{"ip", &IpInfo::ip},
                      Field{"port", &IpInfo::port}, Field{"remark", &IpInfo::remark},
                      Field{"sourceType", &IpInfo::sourceType});
  }
};
