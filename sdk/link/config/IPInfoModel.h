#pragma once

#include <string>

#include "base/FieldList.h"
#include "sdk/link/config/AddressTypes.h"
#include "sdk/link/config/Serializable.h"

/// One address that a session can be opened to, and how the last try ended.
struct IPInfoModel {
  /// A host name until it has been resolved.
  std::string ip;
  uint16_t port = 0;
  std::string domain;
  /// Bit n: may be used on access network n.
  uint32_t apnBitmap = 0;
  QelProtocol protocol = QelProtocol::Tcp;
  QelIpType type = QelIpType::Unknow;
  /// This is the attempt to come back from HTTP to TCP.
  bool tcpProbe = false;
  QelAPNType apnInUse = QelAPNType::unknow;
  /// The BSSID when it is in use on Wi-Fi.
  std::string apnInfo;
  QelIpStatus status = QelIpStatus::Init;

  /// Under which the last good address of a network is remembered.
  static std::string getIPInfoModelKey(QelProtocol protocol, QelAPNType apn,
                                       const std::string& bssid);
  /// Reads such a key; false, and nothing set, when it is malformed.
  static bool parseIPInfoModelKey(const std::string& key, QelProtocol& protocol, QelAPNType& apn,
                                  std::string& bssid);
  std::string getKey() const { return getIPInfoModelKey(protocol, apnInUse, apnInfo); }

  void setSupportAPN(QelAPNType apn);
  bool isSupportAPN(QelAPNType apn) const;
  /// As if it had never been tried.
  void reset();
  void afterRead() { status = QelIpStatus::Init; }
  std::string toString() const;

  /// The same server by the same road; kind and state do not count.
  bool operator==(const IPInfoModel& other) const {
    return std::tie(ip, port, protocol, domain) ==
           std::tie(other.ip, other.port, other.protocol, other.domain);
  }

  static constexpr auto fields() {
    using M = IPInfoModel;
    return base::fieldList(xml::Field{"ip", &M::ip}, xml::Field{"port", &M::port},
                           xml::Field{"domain", &M::domain}, xml::Field{"apnBitmap", &M::apnBitmap},
                           xml::Field{"protocol", &M::protocol}, xml::Field{"type", &M::type},
                           xml::Field{"apnInUse", &M::apnInUse},
                           xml::Field{"apnInfo", &M::apnInfo});
  }
};
