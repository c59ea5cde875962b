#include "sdk/webnet/facade/RXWebViewHelper.h"

#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/webnet/core/device/GaskBrowserInfo.h"
#include "sdk/webnet/core/device/NrvGlobalConfig.h"
#include "sdk/webnet/core/dns/RXDNSManager.h"
#include "sdk/webnet/core/envelope/EnvelopeServices.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXNetWorkManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/load/RXProxyURLProtocol.h"
#include "sdk/webnet/core/load/RXResponseCache.h"
#include "sdk/webnet/core/proxy/RXProxyManager.h"
#include "sdk/webnet/core/tasks/RXHTTPReportTask.h"
#include "sdk/webnet/core/tasks/RXHTTPServiceTask.h"
#include "sdk/webnet/facade/RXWebView.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

using base::shared;

const QString kWhiteListDateKey = QStringLiteral("RXWebViewDomainWhiteListDate");
constexpr int64_t kWhiteListSeconds = 86'400;

void refreshDomainWhiteList() {
  const auto& defaults = platform::UserDefaults::standard();
  const QDateTime fetched = defaults->value(kWhiteListDateKey).toDateTime();
  // A date in the future was left by a clock that was wrong.
  const int64_t age = fetched.secsTo(platform::now());
  if (fetched.isValid() && age >= 0 && age < kWhiteListSeconds) return;
  NrvDomainWhiteListService::getDomainWhiteList();
  defaults->set(kWhiteListDateKey, platform::now());
}

void doEnterBackground() {
  shared<RXDNSManager>()->storeCache();
  shared<GaskBrowserInfo>()->saveToFile();
  shared<RXNetWorkManager>()->enterBackground();
  shared<NRVIpListManager>()->saveDataToFileAndClear();
  shared<RXWhiteListUtils>()->rxProxyWhiteList.clean();
  shared<RXWhiteListUtils>()->forceProxyWhiteList.clean();
  platform::NotificationCenter::shared()->post(kRXDoReportNotification);
}

/// Making it starts the library, which is never undone.
struct Services {
  Services() {
    shared<RXDNSManager>();
    shared<NrvGlobalConfig>()->bSpdyAccelerateOn = true;
    shared<RXHTTPConfigTask>()->start();
    shared<RXHTTPWhiteListTask>()->start();
    shared<RXHTTPReportTask>();
    shared<RXProxyManager>();
    shared<RXNetWorkManager>()->checkNetwork();
    if (!shared<GaskBrowserInfo>()->isGuidValid()) NrvGuidService::getGuidWithTrigeredType(0);
    refreshDomainWhiteList();
    observer.observe(platform::kApplicationDidEnterBackground,
                     [](const auto&) { doEnterBackground(); });
    observer.observe(platform::kApplicationWillEnterForeground,
                     [](const auto&) { shared<RXNetWorkManager>()->checkNetwork(); });
  }

  platform::Observer observer;
};

struct DebugEnvironment {
  bool isEnabled = false;
};

enum DnsType { systemDns = 0, ownDns = 1 };

std::optional<RXWebViewAnalyticsInfo> analyticsInfo(DnsType type, const QString& host,
                                                    const RXDNSManager::Addresses& found,
                                                    const QStringList& servers) {
  if (found.err == 0 && found.text.isEmpty()) return std::nullopt;
  return RXWebViewAnalyticsInfo{true,
                                "NRV_CORE_DNS_RESOLVE_INFO",
                                {{"dnstype", int{type}},
                                 {"hostname", host},
                                 {"dnsresult", found.text},
                                 {"errorcode", found.err},
                                 {"dnsserver", (servers + QStringList("")).join(';')}}};
}

}  // namespace

namespace RXWebViewHelper {

void startProxyWithWorker(RXProtocolWorker::Maker makeWorker) {
  shared<Services>();
  shared<RXProxyURLProtocol>()->startProxyWithWorker(std::move(makeWorker));
}

void setCustomUA(const QString& agent) {
  platform::UserDefaults::standard()->setFallback(kUserAgentKey, agent);
}

void addTrustHost(const QString& url) {
  shared<RXProxyURLProtocol>()->addTrustHost(url);
}

void URLCacheDidFetchCacheResponse(const platform::HttpResponse& response, const QString& url) {
  shared<RXResponseCache>()->store(url, response);
}

void preQueryDNS(const QStringList& domains) {
  shared<RXDNSManager>()->preProcessDomains(domains);
}

void clearDNSCache() {
  shared<RXDNSManager>()->clearCache();
}

double testDNSTime(const QString& domain) {
  return shared<RXDNSManager>()->testDNSTime(domain);
}

std::optional<RXWebViewAnalyticsInfo> systemDNSAnalyticsInfo(const QString& url) {
  const QString host = RXUtils::host(url);
  if (host.isEmpty()) return std::nullopt;
  return analyticsInfo(systemDns, host, shared<RXDNSManager>()->systemDNSAddress(host),
                       platform::NetworkFacts::current().nameServers);
}

std::optional<RXWebViewAnalyticsInfo> rxDNSAnalyticsInfo(const QString& url) {
  const QString host = RXUtils::host(url);
  const auto& dns = shared<RXDNSManager>();
  const auto info = analyticsInfo(ownDns, host, dns->rxDNSAddress(host), {dns->serverAddress()});
  return info ? info : systemDNSAnalyticsInfo(url);
}

}  // namespace RXWebViewHelper

namespace RXWebViewTest {

void setRXDNSEnabled(bool enabled) {
  shared<RXDNSManager>()->DNSEnabled = enabled;
}

void setWhiteListEnabled(bool enabled) {
  shared<RXDNSManager>()->WhiteListEnabled = enabled;
}

void setSPDYEnabled(bool enabled) {
  shared<NrvGlobalConfig>()->bSpdyAccelerateOn = enabled;
}

void setDebugEnvironmentEnabled(bool enabled) {
  shared<DebugEnvironment>()->isEnabled = enabled;
  shared<NRVIpListManager>()->apnChangedWithType(shared<HttpRequestManager>()->getApnType());
}

bool isDebugEnvironmentEnabled() {
  return shared<DebugEnvironment>()->isEnabled;
}

}  // namespace RXWebViewTest
}  // namespace webnet
