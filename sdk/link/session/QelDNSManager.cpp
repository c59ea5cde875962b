#include "sdk/link/session/QelDNSManager.h"

#include "base/Executor.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpNet.h"

namespace {

const std::string kUnknownWifi = "4_nil_";

std::string cacheKey(const std::string& domain, QelAPNType apn, const std::string& bssid) {
  const std::string network = bssid.empty() ? "nil" : bssid;
  return std::to_string(static_cast<int>(apn)) + "_" + network + "_" + domain;
}

}  // namespace

QelDNSManager::QelDNSManager(QelContext* context, Resolver resolver)
    : context_(context), resolver_(std::move(resolver)) {}

std::string QelDNSManager::systemResolver(const std::string& host) {
  return xpnet_iptostr6(xpnet_gethostbyname6(host));
}

std::string QelDNSManager::getIPByDomain(const std::string& domain, QelAPNType apn,
                                         const std::string& bssid) {
  if (domain.empty()) return "";
  const std::string key = cacheKey(domain, apn, bssid);
  const auto known = cache_.find(key);
  if (known != cache_.end()) return known->second;
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) return "";
  cache_[key] = "";
  start({domain, apn, bssid, newest_[domain] = ++lastNumber_});
  return "";
}

void QelDNSManager::start(const Request& request) {
  // The worker may outlive the link, so it takes nothing of it but the way back.
  base::globalExecutor()->post(
      [self = weak_from_this(), task = context_->task, resolver = resolver_, request] {
        const int64_t begin = base::clock().monotonicMs();
        const std::string ip = resolver(request.domain);
        const int64_t took = base::clock().monotonicMs() - begin;
        CXPTaskBase::PushTask(task, {self, [self, request, ip, took] {
                                       if (const auto alive = self.lock()) {
                                         alive->finish(request, ip, took);
                                       }
                                     }});
      });
}

void QelDNSManager::finish(const Request& request, const std::string& ip, int64_t tookMs) {
  qelInfo()(
      "DNSRequest getIPbyDNS, resolved ip = %s, domain = %s, for apn[%s, %s], timecost = %ld(ms)",
      ip.c_str(), request.domain.c_str(), ToString(request.apn), request.bssid.c_str(), tookMs);
  report(request, ip, tookMs);
  const std::string& known = cache_[cacheKey(request.domain, request.apn, request.bssid)];
  if (isValidIp(ip) || known.empty()) update(ip, request.domain, request.apn, request.bssid);
  // Who waits for the name is on another network by now, and hears of the look-up made there.
  if (newest_[request.domain] != request.number) return;
  const std::string address = isValidIp(ip) ? ip : "";
  context_->notificationCenter->postNotification(QelDnsResolveFinished,
                                                 QelDnsResolved(request.domain, address));
}

void QelDNSManager::update(const std::string& ip, const std::string& domain, QelAPNType apn,
                           const std::string& bssid) {
  const std::string key = cacheKey(domain, apn, bssid);
  if (isValidIp(ip)) {
    cache_[key] = ip;
  } else {
    qelError()("get dns error. domain:%s, ip:%s", domain.c_str(), ip.c_str());
    cache_.erase(key);
  }
}

void QelDNSManager::notifyAPNChange() {
  std::erase_if(cache_, [](const auto& entry) {
    return entry.second.empty() || entry.first.starts_with(kUnknownWifi);
  });
}

void QelDNSManager::report(const Request& request, const std::string& ip, int64_t tookMs) const {
  const auto login = context_->login();
  if (!login || !context_->statisticsReportManager) return;
  QelReport report;
  report.cmd = login->commandNames().dnsLogCmd;
  report.ret = isValidIp(ip) ? 0 : -1;
  report.uin = std::atoll(login->getUin().c_str());
  report.tmcost = static_cast<int32_t>(tookMs);
  report.serverip = ip;
  report.detail = base::format("apn:%d, bssid:%s, domain:%s", static_cast<int>(request.apn),
                               request.bssid.c_str(), request.domain.c_str());
  report.uid = login->getUid();
  context_->statisticsReportManager->reportData(report);
}
