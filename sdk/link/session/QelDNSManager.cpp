#include "sdk/link/session/QelDNSManager.h"

#include <algorithm>
#include <functional>

#include "base/Executor.h"
#include "base/Format.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpNet.h"
#include "sdk/runtime/XpSystem.h"

namespace {

/// The one behind that which has failed; after the last, the first again.
std::string choose(const std::vector<std::string>& addresses, const std::string& failed) {
  if (addresses.empty()) return "";
  const auto at = std::ranges::find(addresses, failed);
  return at == addresses.end() || at + 1 == addresses.end() ? addresses.front() : *(at + 1);
}

}  // namespace

QelDNSManager::QelDNSManager(QelContext* context, Resolver resolver)
    : context_(context), resolver_(std::move(resolver)) {}

std::vector<std::string> QelDNSManager::systemResolver(const std::string& host) {
  std::vector<XPAddress> found = xpnet_gethostbyname6_ex(host);
  // Many a server at home has an IPv6 address at which its router lets nobody in.
  std::ranges::stable_partition(found, std::not_fn(&XPAddress::isIPv6));
  std::vector<std::string> addresses;
  for (const XPAddress& address : found) addresses.push_back(xpnet_iptostr6(address));
  return addresses;
}

std::string QelDNSManager::getIPByDomain(const std::string& domain, QelAPNType apn,
                                         const std::string& bssid) {
  if (domain.empty()) return "";
  const Place place{apn, bssid, domain};
  const auto known = cache_.find(place);
  if (known != cache_.end()) return known->second;
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) return "";
  cache_[place] = "";
  start(place);
  return "";
}

void QelDNSManager::renew() {
  const QelDataSource& phone = *context_->dataSource;
  if (phone.getCurrentReachabilityStatus() == 0) return;
  const QelAPNType apn = phone.getCurrentApn();
  const std::string bssid = apn == QelAPNType::wifi ? phone.getWifiBssid() : "";
  for (const auto& [place, ip] : cache_) {
    const bool isHere = place.apn == apn && place.bssid == bssid;
    if (isHere && !ip.empty() && !running_.contains(place)) start(place, ip);
  }
}

void QelDNSManager::start(const Place& place, const std::string& failed) {
  running_.insert(place);
  const Request request{place, newest_[place.domain] = ++lastNumber_, failed};
  // The worker may outlive the link, so it takes nothing of it but the way back.
  base::globalExecutor()->post(
      [self = weak_from_this(), task = context_->task, resolver = resolver_, request] {
        const int64_t begin = base::clock().monotonicMs();
        const std::string ip = choose(resolver(request.place.domain), request.failed);
        const int64_t took = base::clock().monotonicMs() - begin;
        CXPTaskBase::PushTask(task, {self, [self, request, ip, took] {
                                       if (const auto alive = self.lock()) {
                                         alive->finish(request, ip, took);
                                       }
                                     }});
      });
}

void QelDNSManager::finish(const Request& request, const std::string& ip, int64_t tookMs) {
  const auto& [apn, bssid, domain] = request.place;
  qelInfo()(
      "DNSRequest getIPbyDNS, resolved ip = %s, domain = %s, for apn[%s, %s], timecost = %ld(ms)",
      ip.c_str(), domain.c_str(), ToString(apn), bssid.c_str(), tookMs);
  report(request, ip, tookMs);
  running_.erase(request.place);
  if (isValidIp(ip) || cache_[request.place].empty()) update(ip, domain, apn, bssid);
  // Who waits for the name is on another network by now, and hears of the look-up made there.
  if (newest_[domain] != request.number) return;
  const std::string address = isValidIp(ip) ? ip : "";
  context_->notificationCenter->postNotification(QelDnsResolveFinished,
                                                 QelDnsResolved(domain, address));
}

void QelDNSManager::update(const std::string& ip, const std::string& domain, QelAPNType apn,
                           const std::string& bssid) {
  const Place place{apn, bssid, domain};
  if (isValidIp(ip)) {
    cache_[place] = ip;
  } else {
    qelError()("get dns error. domain:%s, ip:%s", domain.c_str(), ip.c_str());
    cache_.erase(place);
  }
}

void QelDNSManager::notifyAPNChange() {
  std::erase_if(cache_, [](const auto& entry) {
    const bool isUnknownWifi = entry.first.apn == QelAPNType::wifi && entry.first.bssid.empty();
    return entry.second.empty() || isUnknownWifi;
  });
}

void QelDNSManager::report(const Request& request, const std::string& ip, int64_t tookMs) const {
  const auto login = context_->login();
  if (!login || !context_->statisticsReportManager) return;
  QelReport report;
  report.cmd = login->commandNames().dnsLogCmd;
  report.ret = isValidIp(ip) ? 0 : -1;
  report.uin = xp_strtoll(login->getUin());
  report.tmcost = static_cast<int32_t>(tookMs);
  report.serverip = ip;
  report.detail = base::format("apn:%d, bssid:%s, domain:%s", static_cast<int>(request.place.apn),
                               request.place.bssid.c_str(), request.place.domain.c_str());
  report.uid = login->getUid();
  context_->statisticsReportManager->reportData(report);
}
