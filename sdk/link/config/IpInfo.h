#pragma once

#include <string>

#include "base/FieldList.h"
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
    return base::fieldList(xml::Field{"apnType", &IpInfo::apnType}, xml::Field{"ip", &IpInfo::ip},
                           xml::Field{"port", &IpInfo::port}, xml::Field{"remark", &IpInfo::remark},
                           xml::Field{"sourceType", &IpInfo::sourceType});
  }
};
