#include "sdk/link/session/IPListManager.h"

#include <algorithm>
#include <array>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/session/IPStrategyManager.h"
#include "sdk/link/session/QelDNSManager.h"
#include "sdk/link/wire/QelLog.h"

IPListManager::IPListManager(QelProtocol protocol, QelContext* context)
    : protocol_(protocol), context_(context) {}

void IPListManager::loadIP(const std::string& address, const std::vector<uint16_t>& ports,
                           QelIpType type, const std::vector<QelAPNType>& apns) {
  for (const uint16_t port : ports) {
    IPInfoModel model{.ip = address, .port = port, .protocol = protocol_, .type = type};
    for (const QelAPNType apn : apns) model.setSupportAPN(apn);
    ipList_[type].push_back(std::move(model));
  }
}

void IPListManager::setLatestIpModel(const IPInfoModel& model) {
  ipList_[QelIpType::Latest] = {model};
  hasLatest_ = true;
}

void IPListManager::setLatest4WifiIpModel(const IPInfoModel& model) {
  if (!model.ip.empty() && model.port != 0) ipList_[QelIpType::Latest4Wifi] = {model};
}

void IPListManager::resetState() {
  qelDebug()("IPListManager reset, protocol %d", static_cast<int>(protocol_));
  const auto latest = ipList_.find(QelIpType::Latest);
  hasLatest_ = latest != ipList_.end() && !latest->second.empty();
  for (auto& [type, models] : ipList_) {
    for (IPInfoModel& model : models) model.reset();
  }
  handedOut_.clear();
  backupIp_.clear();
  tryNum_ = 0;
  tryOk_ = false;
  tryingLatest_ = false;
}

void IPListManager::getCandidateIPs(std::vector<IPInfoModel>& out, QelAPNType apn,
                                    bool ignoreTryingLatest, bool ignoreTryOk) {
  if (tryingLatest_ && !ignoreTryingLatest) return;
  if (tryOk_ && !ignoreTryOk) return;
  if (tryNum_ >= maxTryNum_) {
    qelInfo()("%s: %d addresses are in try already", ToString(protocol_), tryNum_);
    return;
  }
  const auto stopsAfter = [&](QelIpType type) {
    return takeCandidates(out, type, apn) == Next::Stop;
  };
  for (const QelIpType type : {QelIpType::DEV, QelIpType::Free, QelIpType::Latest}) {
    if (stopsAfter(type)) return;
  }
  QelStrategyCenter& strategies = context_->configManager->strategyCenter;
  const std::string& uin = context_->configManager->uin;
  if (apn == QelAPNType::wifi) {
    if (strategies.hasStrategy("3002", uin) && stopsAfter(QelIpType::Latest4Wifi)) {
      strategies.useStrategy("3002", uin);
      qelError()("使用WifiLatestLatestFirst策略, uin:%s", uin.c_str());
      return;
    }
    // The strategy that leaves these addresses alone is followed, too; the server wants to know it.
    if (ipList_.contains(QelIpType::Latest4Wifi) && strategies.useStrategy("3001", uin)) {
      qelError()("使用QelIpTypeLatest4Wifi策略, uin:%s", uin.c_str());
    }
  }
  const bool dnsFirst = dnsComesFirst(apn);
  if (stopsAfter(dnsFirst ? QelIpType::Dns : QelIpType::Optimum)) return;
  if (stopsAfter(dnsFirst ? QelIpType::Optimum : QelIpType::Dns)) return;
  chooseBackupIp(apn);
  if (stopsAfter(QelIpType::Backup)) return;
  takeCandidates(out, QelIpType::CDN, apn);
}

bool IPListManager::dnsComesFirst(QelAPNType apn) {
  if (apn != QelAPNType::wifi || !tryingLatest_) return false;
  QelStrategyCenter& strategies = context_->configManager->strategyCenter;
  const std::string& uin = context_->configManager->uin;
  if (strategies.useStrategy("2002", uin)) {
    qelError()("使用WifiDnsFirst策略, uin:%s", uin.c_str());
    return true;
  }
  if (strategies.useStrategy("2001", uin)) qelError()("使用WifiOptFirst策略, uin:%s", uin.c_str());
  return false;
}

/// Known addresses race alone; the rest fills the free places kind by kind.
IPListManager::Next IPListManager::takeCandidates(std::vector<IPInfoModel>& out, QelIpType type,
                                                  QelAPNType apn) {
  const auto list = ipList_.find(type);
  if (list == ipList_.end()) return Next::Continue;
  const size_t before = out.size();
  for (IPInfoModel& model : list->second) {
    if (tryNum_ >= maxTryNum_) break;
    if (!isCandidate(model, apn)) continue;
    if (!isValidIp(model.ip)) {
      const std::string address = getIPByDomain(model.ip);
      qelDebug()("use domain. domain:%s, apn:%s, ip:%s", model.ip.c_str(), ToString(apn),
                 address.c_str());
      if (isValidIp(address)) model.ip = address;
    }
    model.status = QelIpStatus::InTry;
    model.apnInUse = apn;
    if (apn == QelAPNType::wifi) model.apnInfo = context_->dataSource->getWifiBssid();
    handedOut_.insert(uniqueKey(model));
    out.push_back(model);
    ++tryNum_;
  }
  const bool latest = type == QelIpType::Latest || type == QelIpType::Latest4Wifi;
  const bool racesAlone = latest || type == QelIpType::DEV || type == QelIpType::Free;
  if (racesAlone && out.size() > before) {
    tryingLatest_ = latest;
    return Next::Stop;
  }
  return tryNum_ >= maxTryNum_ ? Next::Stop : Next::Continue;
}

bool IPListManager::isCandidate(const IPInfoModel& model, QelAPNType apn) const {
  if (model.status != QelIpStatus::Init || handedOut_.contains(uniqueKey(model))) return false;
  if (model.isSupportAPN(apn) || (model.type == QelIpType::Backup && model.ip == backupIp_))
    return true;
  qelDebug()("不支持当前apn, apnBitmap:0x%x, apnType:%d", model.apnBitmap, static_cast<int>(apn));
  return false;
}

/// Networks that no backup is meant for use the one of the carrier behind them, or else of the
/// first carrier that has one.
void IPListManager::chooseBackupIp(QelAPNType apn) {
  const auto list = ipList_.find(QelIpType::Backup);
  if (list == ipList_.end()) return;
  const auto use = [&](QelAPNType wanted) {
    const auto model = std::ranges::find_if(
        list->second, [&](const IPInfoModel& each) { return each.isSupportAPN(wanted); });
    if (model == list->second.end()) return false;
    backupIp_ = model->ip;
    return true;
  };
  if (use(apn)) return;
  if (apn == QelAPNType::wifi) {
    const std::string bssid = context_->dataSource->getWifiBssid();
    const QelAPNType carrier = context_->configManager->ipInfoCenter.bssid2Apn(bssid);
    if (carrier != QelAPNType::unknow && use(carrier)) return;
  }
  using enum QelAPNType;
  for (const QelAPNType carrier : {unicom, cmct, cmcc, wifi}) {
    if (use(carrier)) return;
  }
}

void IPListManager::update(const IPInfoModel& model, QelIpStatus status,
                           const std::string& serverIp, bool updateLatest) {
  qelDebug()("Update ipmodel status, [%s] status: [%s]-->[%s] serverIp %s",
             model.toString().c_str(), ToString(model.status), ToString(status), serverIp.c_str());
  if (model.status != QelIpStatus::InTry) return;
  if (status == QelIpStatus::Init) {
    handedOut_.erase(uniqueKey(model));
  } else {
    tryOk_ = status == QelIpStatus::Success;
  }
  if (tryNum_ > 0) --tryNum_;
  if (model.type == QelIpType::Latest) tryingLatest_ = false;

  if (const auto list = ipList_.find(model.type); list != ipList_.end()) {
    const auto candidate = std::ranges::find(list->second, model);
    if (candidate != list->second.end()) candidate->status = status;
  }
  if (status == QelIpStatus::Success && updateLatest) storeLatest(model, serverIp);
}

void IPListManager::storeLatest(const IPInfoModel& model, const std::string& serverIp) {
  // A test server or a free-traffic address must not be what the next start tries first.
  if (context_->ipStrategyManager->isDevMode || model.type == QelIpType::Free) return;
  if (!isValidIp(serverIp)) {
    qelError()("invalid ip[%s], can't save to config.", serverIp.c_str());
    return;
  }
  IPInfoModel latest = model;
  latest.ip = serverIp;
  latest.type = QelIpType::Latest;
  latest.status = QelIpStatus::Init;
  latest.apnBitmap = 0;
  latest.tcpProbe = false;
  latest.setSupportAPN(model.apnInUse);
  if (model.apnInUse == QelAPNType::wifi) {
    const std::string bssid = context_->dataSource->getWifiBssid();
    if (!bssid.empty()) latest.apnInfo = bssid;
  }
  qelDebug()("设置最近可用ip: [%s:%d].", latest.ip.c_str(), latest.port);
  context_->configManager->ipInfoCenter.latestIp[latest.getKey()] = latest;
  context_->configManager->saveConfigToFile();
  setLatestIpModel(latest);
}

std::string IPListManager::getIPByDomain(const std::string& domain) const {
  const QelDataSource& phone = *context_->dataSource;
  const QelAPNType apn = phone.getCurrentApn();
  return context_->dnsManager->getIPByDomain(domain, apn,
                                             apn == QelAPNType::wifi ? phone.getWifiBssid() : "");
}

std::string IPListManager::uniqueKey(const IPInfoModel& model) const {
  std::string address = model.ip;
  if (!isValidIp(address)) {
    const std::string known = getIPByDomain(address);
    if (isValidIp(known)) address = known;
  }
  return address + ":" + std::to_string(model.port);
}
