#include "sdk/webnet/core/proxy/RXProxyManager.h"

#include "base/Process.h"
#include "sdk/webnet/core/common/RXNetwork.h"
#include "sdk/webnet/core/device/GaskBrowserInfo.h"
#include "sdk/webnet/core/device/NrvGlobalConfig.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/proxy/SPDYProtocol.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

using platform::headerValue;
using platform::HttpRequest;
using platform::NetworkFacts;

constexpr qsizetype kLargeBodyBytes = 4096;
constexpr double kProbeDelaySeconds = 300;

/// Which sub-resources of a site go direct.
enum SubResourceKind {
  ALL_SUBRES_DIR = 1,
  PIC_SUBRES_DIR = 2,
  PIC_CSS_SUBRES_DIR = 6,
  JS_SUBRES_DIR = 8
};

DirectReason commonDirectType(const HttpRequest& request) {
  if (NetworkFacts::current().hasSystemProxy) return DirectReason::systemProxy;
  if (!base::shared<NRVIpListManager>()->spdyAvailable()) return DirectReason::proxyUnavailable;
  if (!base::shared<SPDYProtocol>()->hadSetSPDYProxy()) return DirectReason::noProxySet;
  if (!request.url.startsWith("http:")) return DirectReason::https;
  const bool isLarge = request.method == "POST" && request.body.size() >= kLargeBodyBytes;
  return isLarge || !request.bodyFile.isEmpty() ? DirectReason::largeBody : DirectReason::none;
}

/// What even a host of the force-proxy list cannot get past.
DirectReason obstacle(const HttpRequest& request) {
  if (!request.url.startsWith("http:")) return DirectReason::https;
  if (!request.bodyFile.isEmpty()) return DirectReason::largeBody;
  return base::shared<SPDYProtocol>()->hadSetSPDYProxy() ? DirectReason::none
                                                         : DirectReason::noProxySet;
}

void addKXHeaders(HttpRequest& request, const char* parameterSuffix) {
  const bool isWifi = NetworkFacts::current().status == NetworkFacts::wifi;
  const QByteArray parameter = isWifi ? "QUALITY=3,APN=wifi" : "QUALITY=2,APN=gprs";
  setHeader(request.headers, "P-UV2", RXInfo::PUVForV23().toUtf8());
  setHeader(request.headers, "Q-GUID", base::shared<GaskBrowserInfo>()->getQGuid());
  setHeader(request.headers, "Q-PROXY-PARAM", parameter + parameterSuffix);
}

}  // namespace

RXProxyManager::RXProxyManager() {
  observer_.observe(kProxyEndpointsChangedNotification,
                    [this](const auto&) { resetProxyHostPort(); });
}

// --- Routing ---

DirectReason RXProxyManager::directReason(const HttpRequest& request, bool isMainResource) const {
  const QString host = RXUtils::host(request.url);
  const auto& lists = base::shared<RXWhiteListUtils>();
  const bool isForced = lists->forceProxyWhiteList.isInWhiteList(host);
  if (!base::shared<NRVIpListManager>()->isDefaultUseProxy()) {
    return isForced ? obstacle(request) : DirectReason::notByDefault;
  }
  if (const auto reason = commonDirectType(request); reason != DirectReason::none) return reason;
  if (lists->rxProxyWhiteList.isInWhiteList(host)) return DirectReason::listedAsDirect;
  if (isForced) return DirectReason::none;
  if (!base::shared<NrvGlobalConfig>()->bSpdyAccelerateOn) return DirectReason::accelerationOff;
  return !isMainResource && isSubResourceDir(request) ? DirectReason::subResource
                                                      : DirectReason::none;
}

bool RXProxyManager::isSubResourceDir(const HttpRequest& request) const {
  const QString site = RXUtils::host(headerValue(request.headers, "Referer"));
  const bool isStyle = request.url.contains(".css", Qt::CaseInsensitive);
  const bool isScript = request.url.contains(".js", Qt::CaseInsensitive);
  const std::lock_guard lock(mutex_);
  switch (dirSubResSites_.value(site, ALL_SUBRES_DIR)) {
    case PIC_SUBRES_DIR:
      return !isStyle && !isScript;
    case PIC_CSS_SUBRES_DIR:
      return !isScript;
    case JS_SUBRES_DIR:
      return isScript;
    default:
      return true;
  }
}

void RXProxyManager::addRXproxyInfo(const platform::HttpHeaders& headers, const QString& url) {
  const QString site = RXUtils::host(url);
  if (site.isEmpty()) return;
  for (const QByteArray& piece : headerValue(headers, "q-proxy-resp").split(';')) {
    if (piece.startsWith("AD=1") || piece.startsWith("ST")) continue;
    for (const int kind : {PIC_SUBRES_DIR, PIC_CSS_SUBRES_DIR, JS_SUBRES_DIR, ALL_SUBRES_DIR}) {
      if (!piece.toLower().contains("ds=" + QByteArray::number(kind))) continue;
      const std::lock_guard lock(mutex_);
      dirSubResSites_[site] = kind;
      break;
    }
  }
}

HttpRequest RXProxyManager::buildRXproxyRequest(HttpRequest request, bool isMainResource,
                                                const QString& mainDocumentURL) {
  addKXHeaders(request, isMainResource ? "" : ",FLAGS=1");
  setHeader(request.headers, "Accept-Language", "zh-CN");
  if (isMainResource) {
    setHeader(request.headers, "Q-Proxy-Type", "2049");
  } else if (headerValue(request.headers, "Referer").isNull() &&
             mainDocumentURL.startsWith("http:")) {
    setHeader(request.headers, "Referer", mainDocumentURL.section('#', 0, 0).toUtf8());
  }
  return request;
}

// --- The proxy server ---

void RXProxyManager::resetProxyHostPort() {
  const auto& lists = base::shared<NRVIpListManager>();
  const QString server = lists->getCurrentIpOfType(spdyProxyIps);
  if (server.isEmpty()) return lists->disableSpdy();
  base::shared<SPDYProtocol>()->setSPDYProxy(server);
  if (!isProbing()) return lists->enableSpdy();
  lists->disableSpdy();
  startProbeSpdyServer(true);
}

void RXProxyManager::turnToNextProxyIp() {
  const auto& lists = base::shared<NRVIpListManager>();
  lists->disableSpdy();
  const bool hasAnother = lists->failCurrentIpOfType(spdyProxyIps);
  if (hasAnother)
    base::shared<SPDYProtocol>()->setSPDYProxy(lists->getCurrentIpOfType(spdyProxyIps));
  startProbeSpdyServer(hasAnother);
}

void RXProxyManager::checkIfNeedProbeSpdyServerOnDirectConnectSuccess() {
  if (!base::shared<SPDYProtocol>()->hadSetSPDYProxy() || isProbing()) return;
  if (NetworkFacts::current().hasSystemProxy) return;
  if (!base::shared<NRVIpListManager>()->spdyAvailable()) startProbeSpdyServer(true);
}

void RXProxyManager::startProbeSpdyServer(bool immediate) {
  stopProbeSpdyServer();
  if (immediate) return probeSpdyServer();
  probeTimer_.once(kProbeDelaySeconds, [this] { probeSpdyServer(); });
}

void RXProxyManager::stopProbeSpdyServer() {
  probeTimer_.cancel();
  if (probe_) std::exchange(probe_, nullptr)->abandon();
}

/// Any response counts, whatever its status. Only a probe that got none reaches its end.
void RXProxyManager::probeSpdyServer() {
  HttpRequest request{.url = "http://" + setting("probe.host") + "/ping",
                      .headers = {{"Q-Proxy-Type", "1"}}};
  addKXHeaders(request, "");
  const auto then = [weak = weak_from_this()](void (RXProxyManager::*step)()) {
    return [weak, step](const auto&) {
      const auto self = weak.lock();
      if (!self) return;
      self->stopProbeSpdyServer();
      (*self.*step)();
    };
  };
  probe_ =
      base::shared<SPDYProtocol>()->start(request, ResourceType::mainResource,
                                          {.response = then(&RXProxyManager::resetProxyHostPort),
                                           .end = then(&RXProxyManager::turnToNextProxyIp)},
                                          platform::Queue::main());
}

}  // namespace webnet
