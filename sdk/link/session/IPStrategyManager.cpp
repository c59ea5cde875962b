#include "sdk/link/session/IPStrategyManager.h"

#include <algorithm>

#include "base/RandomSource.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/wire/QelLog.h"

namespace {

using enum QelAPNType;
const std::vector<QelAPNType> kAllNetworks = {unknow, cmcc, unicom, cmct, wifi};

}  // namespace

IPStrategyManager::IPStrategyManager(QelContext* context, Mode mode)
    : context_(context),
      mode_(mode),
      tcp_(QelProtocol::Tcp, context),
      http_(QelProtocol::Http, context) {}

IpInfoCenter& IPStrategyManager::center() const {
  return context_->configManager->ipInfoCenter;
}

void IPStrategyManager::updateAPNInfo() {
  const QelDataSource& phone = *context_->dataSource;
  currentApn_ = phone.getCurrentApn();
  currentBssid_ = currentApn_ == wifi ? phone.getWifiBssid() : "";
}

void IPStrategyManager::reload() {
  for (IPListManager* const list : {&tcp_, &http_}) {
    list->clearIpList();
    list->resetState();
  }
  updateAPNInfo();
  if (isDevMode) {
    const auto ports = devPort != 0
                           ? std::vector{devPort}
                           : IpInfoCenter::defaultPorts(context_->configManager->deployment);
    load(devIp, ports, QelIpType::DEV, kAllNetworks);
  } else {
    loadAll();
  }
}

void IPStrategyManager::loadAll() {
  std::vector<IpInfo> freeAddresses;
  center().getFreeIp(currentApn_, freeAddresses);
  for (const IpInfo& info : freeAddresses) {
    load(info.ip, {info.port}, QelIpType::Free, {currentApn_});
    hasFreeIp = true;
  }
  const std::string domain = center().defaultDomain();
  if (!isValidIp(domain)) context_->dnsManager->getIPByDomain(domain, currentApn_, currentBssid_);
  if (mode_ == Mode::Foreground) loadLatest();
  loadOptimum();
  load(domain, center().accessPorts(), QelIpType::Dns, kAllNetworks);
  loadBackup();
  const std::string cdn = context_->configManager->deployment.text("access.cdn");
  if (context_->configManager->appInfo.appType != 3 && !cdn.empty()) {
    http_.loadIP(cdn, center().cdnPortList, QelIpType::CDN, kAllNetworks);
  }
  // With nothing to try, the client could never learn of better settings.
  const int tcp = static_cast<int>(center().tcpParallelConnectionCount);
  const int http = static_cast<int>(center().httpParallelConnectionCount);
  tcp_.setMaxTryNum(tcp);
  http_.setMaxTryNum(http < 1 && tcp < 1 ? 1 : http);
}

void IPStrategyManager::load(const std::string& address, const std::vector<uint16_t>& ports,
                             QelIpType type, const std::vector<QelAPNType>& apns) {
  if (address.empty()) return;
  tcp_.loadIP(address, ports, type, apns);
  http_.loadIP(address, ports, type, apns);
}

void IPStrategyManager::loadLatest() {
  const auto& latest = center().latestIp;
  for (const auto& [protocol, list] :
       {std::pair{QelProtocol::Tcp, &tcp_}, std::pair{QelProtocol::Http, &http_}}) {
    const auto model =
        latest.find(IPInfoModel::getIPInfoModelKey(protocol, currentApn_, currentBssid_));
    if (model != latest.end()) {
      list->setLatestIpModel(model->second);
    } else {
      list->setLatest4WifiIpModel(center().getLatest4WifiIp(protocol, currentBssid_));
    }
  }
}

void IPStrategyManager::loadOptimum() {
  if (currentApn_ != wifi) {
    load(pickOptimum(currentApn_), center().accessPorts(), QelIpType::Optimum, {currentApn_});
    return;
  }
  const auto address = center().wifiOptimumIpMap.find(currentBssid_);
  const auto port = center().wifiOptimumIpPort.find(currentBssid_);
  if (address == center().wifiOptimumIpMap.end()) return;
  if (port == center().wifiOptimumIpPort.end()) return;
  load(address->second, {static_cast<uint16_t>(port->second)}, QelIpType::Optimum, {wifi});
}

/// One of the network's best addresses; clients spread over them at random.
std::string IPStrategyManager::pickOptimum(QelAPNType apn) const {
  std::set<std::string> addresses;
  for (const IpInfo& info : center().optimumIpList) {
    if (info.apnType == apn) addresses.insert(info.ip);
  }
  if (addresses.empty()) return "";
  return *std::next(addresses.begin(), static_cast<long>(base::random().below(addresses.size())));
}

void IPStrategyManager::loadBackup() {
  std::set<std::pair<std::string, QelAPNType>> backups;
  for (const IpInfo& info : center().installedIpList()) backups.emplace(info.ip, info.apnType);
  for (const auto& [address, apn] : backups) {
    load(address, center().accessPorts(), QelIpType::Backup, {apn});
  }
}

void IPStrategyManager::notifyAPNChange() {
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) return;
  context_->dnsManager->notifyAPNChange();
  reload();
}

void IPStrategyManager::checkApnInfoAndIPList() {
  const QelAPNType apn = currentApn_;
  const std::string bssid = currentBssid_;
  updateAPNInfo();
  const bool inBackground = mode_ == Mode::Background;
  if (apn != currentApn_) {
    qelInfo()("检查apn值已发生变化，重置策略表, old apn = %s, new apn = %s, backgroudMode %d",
              ToString(apn), ToString(currentApn_), inBackground);
    reload();
  } else if (bssid != currentBssid_) {
    qelInfo()(
        "检查wifi bssid已发生变化，重置策略表, old bssid = %s, new bssid = %s, backgroudMode %d",
        bssid.c_str(), currentBssid_.c_str(), inBackground);
    reload();
  }
}

void IPStrategyManager::getCandidateIPs(std::vector<IPInfoModel>& out, bool ignoreTryingLatest,
                                        bool ignoreTryOk) {
  const QelAPNType apn = context_->dataSource->getCurrentApn();
  const bool inBackground = mode_ == Mode::Background;
  qelDebug()("tcp latest %d, http latest %d, isBackgroundMode %d", tcp_.hasLatest(),
             http_.hasLatest(), inBackground);
  qelDebug()(isHttpOnly ? "isHttpOnly is true" : "shouldAddTcpCandidateIp");
  if (!isHttpOnly) {
    tcp_.getCandidateIPs(out, apn, ignoreTryingLatest, ignoreTryOk);
    if (mode_ == Mode::Foreground && (tcp_.tryingLatest() || tcp_.tryOk())) return;
  }
  qelDebug()(
      "getCandidateIPs from http, isBackgroundMode:%d, tcpIPListManager.tryingLatest:%d, "
      "tcpIPListManager.tryOk:%d",
      inBackground, tcp_.tryingLatest(), tcp_.tryOk());
  http_.getCandidateIPs(out, apn, ignoreTryingLatest, ignoreTryOk);
}

void IPStrategyManager::update(const IPInfoModel& model, QelIpStatus status,
                               const std::string& serverIp, bool updateLatest) {
  (model.protocol == QelProtocol::Tcp ? tcp_ : http_).update(model, status, serverIp, updateLatest);
}

bool IPStrategyManager::hasLatest(QelProtocol protocol) {
  if (mode_ == Mode::Foreground) {
    return (protocol == QelProtocol::Tcp ? tcp_ : http_).hasLatest();
  }
  updateAPNInfo();
  return center().latestIp.contains(
      IPInfoModel::getIPInfoModelKey(protocol, currentApn_, currentBssid_));
}

bool IPStrategyManager::isTCPLatestIPException() {
  return !hasLatest(QelProtocol::Tcp) && hasLatest(QelProtocol::Http);
}

bool IPStrategyManager::isNoProtocolHasLatestIP() {
  return !hasLatest(QelProtocol::Tcp) && !hasLatest(QelProtocol::Http);
}

void IPStrategyManager::getDetectIPArray(std::vector<std::string>& out) const {
  const QelAPNType apn = context_->dataSource->getCurrentApn();
  out.push_back(center().defaultDomain());
  if (const std::string optimum = pickOptimum(apn); !optimum.empty()) out.push_back(optimum);
  QelAPNType carrier = apn;
  if (apn == wifi) {
    carrier = center().bssid2Apn(context_->dataSource->getWifiBssid());
    if (carrier == unknow) carrier = unicom;
  }
  const auto& backups = center().installedIpList();
  const auto backup = std::ranges::find(backups, carrier, &IpInfo::apnType);
  if (backup != backups.end()) out.push_back(backup->ip);
}
