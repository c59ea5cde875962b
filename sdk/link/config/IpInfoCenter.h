#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "base/FieldList.h"
#include "sdk/link/config/AppInfo.h"
#include "sdk/link/config/IPInfoModel.h"
#include "sdk/link/config/IpInfo.h"

/// All that the link knows of server addresses, kept in config.xml: what the server has sent, what
/// the deployment names, and which address last worked on which network. For threads see
/// ConfigManager.
class IpInfoCenter {
 public:
  /// Both belong to the configuration that owns this object.
  IpInfoCenter(const AppInfo& appInfo, const base::Deployment& deployment);

  /// Tried for every address without a port of its own.
  std::vector<uint16_t> portList;
  std::vector<uint16_t> cdnPortList = {80};
  std::vector<IpInfo> detectIpList;
  std::vector<IpInfo> optimumIpList;
  std::vector<IpInfo> backupReportIpList;
  std::vector<IpInfo> backupPicReportIpList;
  std::vector<IpInfo> freeIpList;
  /// By IPInfoModel::getKey().
  std::map<std::string, IPInfoModel> latestIp;
  /// By BSSID: the best address that the server knows for that Wi-Fi.
  std::map<std::string, std::string> wifiOptimumIpMap;
  std::map<std::string, uint32_t> wifiOptimumIpPort;
  /// By BSSID: the carrier behind that Wi-Fi, as the server tells it.
  std::map<std::string, std::string> bssid2carrier;
  bool isUseTestIp = false;
  std::string testIp;
  std::string wwanCarrierType;
  uint32_t tcpParallelConnectionCount = 2;
  uint32_t httpParallelConnectionCount = 2;

  /// The ports on which access servers listen.
  static std::vector<uint16_t> defaultPorts(const base::Deployment& deployment);
  /// Those of `portList`; the usual ones when it names none, or no connection could ever bring a
  /// better list.
  std::vector<uint16_t> accessPorts() const;
  /// The host under which the application type's access servers are found.
  std::string defaultDomain() const;

  /// Replaces what came from an earlier deployment, and forgets the addresses that worked with it.
  /// What the server has sent stays.
  void followDeployment(const base::Deployment& before);

  /// The access backups: the server's, or the deployment's until the server has sent some.
  std::vector<IpInfo>& installedIpList();

  /// A backup for the access network, other than `excludeIp`; with an empty address when there is
  /// none.
  IpInfo getBackUpIp(BackupIpType type, const std::string& excludeIp, QelAPNType currentApn);

  /// Appends the network's free-traffic addresses; the new size of `out`.
  size_t getFreeIp(QelAPNType apn, std::vector<IpInfo>& out) const;
  /// Puts these in place of the network's free-traffic addresses.
  void setFreeIp(QelAPNType apn, const std::vector<IpInfo>& addresses);

  /// The last good address on another Wi-Fi with the same carrier; empty when there is none.
  IPInfoModel getLatest4WifiIp(QelProtocol protocol, const std::string& bssid) const;
  /// The carrier behind a Wi-Fi; `unknow` when the server has not told it.
  QelAPNType bssid2Apn(const std::string& bssid) const;

  static constexpr auto fields() {
    using C = IpInfoCenter;
    return base::fieldList(
        xml::Field{"portList", &C::portList, "port"},
        xml::Field{"cdnPortList", &C::cdnPortList, "port"},
        xml::Field{"detectIpList", &C::detectIpList, "ipInfo"},
        xml::Field{"optimumIpList", &C::optimumIpList, "ipInfo"},
        xml::Field{"installedIpList", &C::installedIpList_, "ipInfo"},
        xml::Field{"backupReportIpList", &C::backupReportIpList, "ipInfo"},
        xml::Field{"backupPicReportIpList", &C::backupPicReportIpList, "ipInfo"},
        xml::Field{"freeIpList", &C::freeIpList, "ipInfo"}, xml::Field{"latestIp", &C::latestIp},
        xml::Field{"wifiOptimumIpMap", &C::wifiOptimumIpMap},
        xml::Field{"bssid2carrier", &C::bssid2carrier},
        xml::Field{"wifiOptimumIpPort", &C::wifiOptimumIpPort},
        xml::Field{"isUseTestIp", &C::isUseTestIp}, xml::Field{"testIp", &C::testIp},
        xml::Field{"wwanCarrierType", &C::wwanCarrierType},
        xml::Field{"tcpParallelConnectionCount", &C::tcpParallelConnectionCount},
        xml::Field{"httpParallelConnectionCount", &C::httpParallelConnectionCount});
  }

 private:
  std::vector<IpInfo> installedIpList_;
  const AppInfo& appInfo_;
  const base::Deployment& deployment_;
};
