#include "sdk/link/config/IpInfoCenter.h"

#include <algorithm>

#include "base/Format.h"
#include "base/Log.h"
#include "base/Text.h"

namespace {

/// Names in the deployment end in the group: the application types 0 and 1 share theirs.
int deploymentGroup(int appType) {
  if (appType < 0 || appType > 3) {
    base::logError("Config", base::format("unknown appType:%d", appType));
    return 3;
  }
  return std::max(appType, 1);
}

std::string domainOf(const base::Deployment& deployment, int appType) {
  return deployment.text("access.domain." + std::to_string(deploymentGroup(appType)));
}

std::vector<IpInfo> backupsOf(const base::Deployment& deployment, int appType) {
  const std::string text =
      deployment.text("access.backups." + std::to_string(deploymentGroup(appType)));
  std::vector<IpInfo> backups;
  int carrier = 1;
  for (const std::string_view address : base::split(text, ',')) {
    if (carrier > 3 || base::trim(address).empty()) break;
    backups.push_back({.apnType = static_cast<QelAPNType>(carrier++),
                       .ip = std::string(base::trim(address)),
                       .sourceType = QelIpType::Backup});
  }
  return backups;
}

bool haveSameAddresses(const std::vector<IpInfo>& a, const std::vector<IpInfo>& b) {
  return std::ranges::equal(
      a, b, [](const IpInfo& x, const IpInfo& y) { return x.ip == y.ip && x.port == y.port; });
}

}  // namespace

IpInfoCenter::IpInfoCenter(const AppInfo& appInfo, const base::Deployment& deployment)
    : portList(defaultPorts(deployment)), appInfo_(appInfo), deployment_(deployment) {}

std::vector<uint16_t> IpInfoCenter::defaultPorts(const base::Deployment& deployment) {
  std::vector<uint16_t> ports;
  const std::string text = deployment.text("access.ports");
  for (const std::string_view port : base::split(text, ',')) {
    if (const auto number = base::toNumber<uint16_t>(base::trim(port))) ports.push_back(*number);
  }
  return ports.empty() ? std::vector<uint16_t>{80, 443, 8080, 14000} : ports;
}

std::vector<uint16_t> IpInfoCenter::accessPorts() const {
  const bool usable = std::ranges::any_of(portList, [](uint16_t port) { return port != 0; });
  return usable ? portList : defaultPorts(deployment_);
}

std::string IpInfoCenter::defaultDomain() const {
  return domainOf(deployment_, appInfo_.appType);
}

void IpInfoCenter::followDeployment(const base::Deployment& before) {
  const std::vector<uint16_t> oldPorts = defaultPorts(before);
  const std::vector<IpInfo> oldBackups = backupsOf(before, appInfo_.appType);
  if (portList == oldPorts) portList = defaultPorts(deployment_);
  if (haveSameAddresses(installedIpList_, oldBackups)) installedIpList_.clear();
  const bool hasMoved = oldPorts != defaultPorts(deployment_) ||
                        domainOf(before, appInfo_.appType) != defaultDomain() ||
                        !haveSameAddresses(oldBackups, backupsOf(deployment_, appInfo_.appType));
  if (hasMoved) latestIp.clear();
}

std::vector<IpInfo>& IpInfoCenter::installedIpList() {
  if (installedIpList_.empty()) installedIpList_ = backupsOf(deployment_, appInfo_.appType);
  return installedIpList_;
}

IpInfo IpInfoCenter::getBackUpIp(BackupIpType type, const std::string& excludeIp,
                                 QelAPNType currentApn) {
  std::vector<IpInfo> list;
  if (type == BackupIpType::Access) list = installedIpList();
  if (type == BackupIpType::Report) list = backupReportIpList;
  if (type == BackupIpType::PicReport) list = backupPicReportIpList;
  if (list.empty()) return {};

  const auto excluded = [&](const IpInfo& info) {
    return !excludeIp.empty() && info.ip == excludeIp;
  };
  IpInfo result;
  size_t fallback = 0;
  for (size_t i = 0; i < list.size(); ++i) {
    if (list[i].apnType == currentApn && !excluded(list[i])) result = list[i];
    if (list[i].apnType == QelAPNType::unicom) fallback = i;
  }
  if (!result.ip.empty()) return result;
  if (excluded(list[fallback]) && fallback + 1 < list.size()) ++fallback;
  return list[fallback];
}

size_t IpInfoCenter::getFreeIp(QelAPNType apn, std::vector<IpInfo>& out) const {
  for (const IpInfo& info : freeIpList) {
    if (info.apnType == apn) out.push_back(info);
  }
  return out.size();
}

void IpInfoCenter::setFreeIp(QelAPNType apn, const std::vector<IpInfo>& addresses) {
  std::erase_if(freeIpList, [&](const IpInfo& info) { return info.apnType == apn; });
  for (const IpInfo& info : addresses) {
    freeIpList.push_back(info);
    freeIpList.back().apnType = apn;
  }
}

IPInfoModel IpInfoCenter::getLatest4WifiIp(QelProtocol protocol, const std::string& bssid) const {
  const QelAPNType carrier = bssid2Apn(bssid);
  for (const auto& [key, model] : latestIp) {
    QelProtocol keyProtocol{};
    QelAPNType keyApn{};
    std::string keyBssid;
    if (IPInfoModel::parseIPInfoModelKey(key, keyProtocol, keyApn, keyBssid) &&
        keyApn == QelAPNType::wifi && keyProtocol == protocol && bssid2Apn(keyBssid) == carrier) {
      return model;
    }
  }
  return {};
}

QelAPNType IpInfoCenter::bssid2Apn(const std::string& bssid) const {
  const auto carrier = bssid2carrier.find(bssid);
  if (carrier == bssid2carrier.end()) return QelAPNType::unknow;
  if (carrier->second == "3") return QelAPNType::cmct;
  if (carrier->second == "5") return QelAPNType::unicom;
  if (carrier->second == "8") return QelAPNType::cmcc;
  return QelAPNType::unknow;
}
