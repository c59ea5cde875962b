#include "sdk/webnet/core/dns/RXDNSManager.h"

#include <QHostInfo>

#include "base/Process.h"
#include "base/Wait.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/webnet/core/common/RXNetwork.h"
#include "sdk/webnet/core/common/Statistics.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

const QString kNetworkKey = QStringLiteral("RXWebViewDNSCacheNetWork");
const QString kNoAddress = QStringLiteral("0.0.0.0");
constexpr base::Millis kRewrittenTimeout{12'000};
constexpr qsizetype kMostAddressesShown = 16;
constexpr int64_t kSilenceMs = 60'000;

}  // namespace

RXDNSManager::RXDNSManager() : previousIp_(platform::UserDefaults::standard()->text(kNetworkKey)) {
  if (isNetworkChanged()) clearCache();
}

bool RXDNSManager::isNetworkChanged() {
  const QString address = resolver_.localIp();
  std::unique_lock lock(mutex_);
  if (std::exchange(previousIp_, address) == address) return address.isNull();
  lock.unlock();
  platform::UserDefaults::standard()->set(kNetworkKey, address);
  return true;
}

bool RXDNSManager::hasLocalAddress() {
  const std::lock_guard lock(mutex_);
  return previousIp_ != kNoAddress && !previousIp_.startsWith("169.254.");
}

bool RXDNSManager::resolves(const QString& host) const {
  if (host.isEmpty() || !DNSEnabled || RXUtils::isIpUrl(host)) return false;
  if (platform::NetworkFacts::current().hasSystemProxy) return false;
  return !WhiteListEnabled || base::shared<RXWhiteListUtils>()->dnsUDPWhiteList.isInWhiteList(host);
}

bool RXDNSManager::claim(const QString& host) {
  const std::lock_guard lock(mutex_);
  if (resolving_.contains(host)) return false;
  resolving_.insert(host);
  return true;
}

void RXDNSManager::noteSilence() {
  silentUntilMs_ = base::clock().monotonicMs() + kSilenceMs;
}

bool RXDNSManager::isSilent() const {
  return base::clock().monotonicMs() < silentUntilMs_;
}

std::optional<RXDNSManagerItem> RXDNSManager::query(const QString& host, bool cached) {
  if (!resolves(host)) return std::nullopt;
  if (cached) return cache_.objectForKey(host);
  while (!claim(host)) {
    base::wait([&] {
      const std::lock_guard lock(mutex_);
      return isSilent() || !resolving_.contains(host);
    });
    if (isSilent()) return unexpired(host);
  }
  const auto item = queryInternal(host);
  {
    const std::lock_guard lock(mutex_);
    resolving_.remove(host);
  }
  base::wakeWaiters();
  return item;
}

std::optional<RXDNSManagerItem> RXDNSManager::unexpired(const QString& host) {
  auto known = cache_.objectForKey(host);
  if (!known) return std::nullopt;
  known->records.removeIf([](const RXDNSRecord& record) { return record.expired(); });
  return known->records.isEmpty() ? std::nullopt : known;
}

std::optional<RXDNSManagerItem> RXDNSManager::queryInternal(const QString& host) {
  if (isNetworkChanged()) {
    cache_.clear(false);
    silentUntilMs_ = 0;
  }
  if (!hasLocalAddress()) return std::nullopt;
  if (const auto known = unexpired(host); known || isSilent()) return known;
  count(Statistic::dnsStarted);
  const RXDNSManagerItem item = resolver_.query(host);
  if (item.err == RXDNSUDPResolver::notReceived) noteSilence();
  if (!item.records.isEmpty()) count(Statistic::dnsAnswered);
  if (isNetworkChanged()) {
    cache_.clear(false);
    return RXDNSManagerItem();
  }
  cache_.setObject(host, item);
  return item;
}

std::optional<platform::HttpRequest> RXDNSManager::rxDNSRequest(platform::HttpRequest request) {
  const QString host = RXUtils::host(request.url);
  const auto item = query(host, false);
  if (!item || item->status == RXDNSManagerItem::unusable || item->status >= item->records.size()) {
    return std::nullopt;
  }
  const QString& address = item->records[item->status].value;
  request.connectTo = address.contains(':') ? '[' + address + ']' : address;
  request.silence = kRewrittenTimeout;
  setHeader(request.headers, "Host", host.toUtf8());
  return request;
}

void RXDNSManager::handleBadRequest(const QString& url, bool isRecycle) {
  const QString host = RXUtils::host(url);
  auto item = cache_.objectForKey(host);
  if (!item) return;
  const bool hasSecondTry = isRecycle && item->status == RXDNSManagerItem::useFirst;
  item->status = hasSecondTry ? RXDNSManagerItem::useSecond : RXDNSManagerItem::unusable;
  cache_.setObject(host, *item);
}

void RXDNSManager::preProcessDomains(const QStringList& domains) {
  platform::Queue::global().async([self = shared_from_this(), domains] {
    for (const QString& domain : domains) self->query(RXUtils::host(domain), false);
  });
}

double RXDNSManager::testDNSTime(const QString& domain) {
  const int64_t begin = base::clock().monotonicUs();
  query(RXUtils::host(domain), false);
  return static_cast<double>(base::clock().monotonicUs() - begin) / 1e6;
}

RXDNSManager::Addresses RXDNSManager::systemDNSAddress(const QString& host) const {
  const QHostInfo found = QHostInfo::fromName(host);
  Addresses result{.err = resolver_.localIp() == kNoAddress ? 0 : int{found.error()}};
  for (const QHostAddress& address : found.addresses().mid(0, kMostAddressesShown)) {
    result.text += address.toString() + ';';
  }
  return result;
}

RXDNSManager::Addresses RXDNSManager::rxDNSAddress(const QString& host) {
  const RXDNSManagerItem item = query(host, true).value_or(RXDNSManagerItem());
  Addresses result{.err = item.err};
  if (item.status == RXDNSManagerItem::unusable) return result;
  for (const RXDNSRecord& record : item.records.mid(0, kMostAddressesShown)) {
    result.text += record.value + ';';
  }
  return result;
}

}  // namespace webnet
