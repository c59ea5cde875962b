#include "sdk/webnet/core/load/RXProxyLoad.h"

#include "base/Process.h"
#include "platform/net/CookieJar.h"
#include "sdk/webnet/core/common/RXNetwork.h"
#include "sdk/webnet/core/common/Statistics.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/core/dns/RXDNSManager.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/core/load/RXProxyURLProtocol.h"
#include "sdk/webnet/core/load/RXResponseCache.h"
#include "sdk/webnet/core/proxy/SPDYProtocol.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

using platform::Error;
using platform::headerValue;
using platform::HttpRequest;
using platform::HttpResponse;

/// A request property: how many redirects have led to it.
const QString kRedirectsKey = QStringLiteral("RXProxyURLProtocolRedictedKey");
constexpr int kMostRedirects = 20;
/// A page waits this long at most for a proxy, and for a DNS server, that says nothing.
constexpr double kProxySeconds = 4;
constexpr double kDnsSeconds = 1;
/// A body that stands still for so long goes on directly.
constexpr base::Millis kProxySilence{6'000};
const Error kCancelled{platform::kHttpErrorDomain, platform::httpCancelled};
const Error kBrokenOff{platform::kHttpErrorDomain, platform::httpConnectionLost};

bool isRedirect(const HttpResponse& response) {
  static const QList<int> statuses{301, 302, 303, 307, 308};
  return statuses.contains(response.status) && !headerValue(response.headers, "Location").isEmpty();
}

bool changesSomething(const HttpRequest& request) {
  return request.method == "POST" || request.method == "PATCH";
}

HttpRequest redirected(HttpRequest request, const QUrl& target, int status) {
  if (target.host() != QUrl(request.url).host()) removeHeader(request.headers, "Authorization");
  removeHeader(request.headers, "Cookie");
  request.url = target.toString(QUrl::FullyEncoded);
  request.properties[kRedirectsKey] = request.properties.value(kRedirectsKey).toInt() + 1;
  if (status == 303 ? request.method != "HEAD" : status <= 302 && request.method == "POST") {
    request.method = "GET";
    request.body.clear();
    request.bodyFile.clear();
    removeHeader(request.headers, "Content-Length");
    removeHeader(request.headers, "Content-Type");
  }
  return request;
}

}  // namespace

std::shared_ptr<RXProxyLoad> RXProxyLoad::start(HttpRequest request, Role role,
                                                std::unique_ptr<RXProtocolWorker> worker,
                                                platform::HttpEvents client,
                                                const platform::Queue& queue) {
  const auto load = std::make_shared<RXProxyLoad>(std::move(request), std::move(role),
                                                  std::move(worker), std::move(client), queue);
  load->queue_.async([load] { load->startLoading(); });
  return load;
}

RXProxyLoad::RXProxyLoad(HttpRequest request, Role role, std::unique_ptr<RXProtocolWorker> worker,
                         platform::HttpEvents client, const platform::Queue& queue)
    : request_(std::move(request)),
      role_(std::move(role)),
      worker_(std::move(worker)),
      client_(std::move(client)),
      // The steps of a load must not overlap.
      queue_(queue == platform::Queue::global() ? platform::Queue("webnet load") : queue) {}

// --- Choosing the way ---

void RXProxyLoad::startLoading() {
  worker_->rxProxyProtocolDidInitialized();
  if (!isActive()) return;
  if (!worker_->rxProxyProtocolShouldStartLoading()) return end(kCancelled);
  const auto cached = base::shared<RXResponseCache>()->find(request_);
  if (cached && !role_.isUncached) {
    deliver({cached->status, cached->headers, request_.url});
    didReceiveData(cached->body);
    if (role_.isMainResource) count(Statistic::pageView);
    return end({});
  }
  directReason_ = base::shared<RXProxyManager>()->directReason(request_, role_.isMainResource);
  directReason_ == DirectReason::none ? sendRequestByRXProxy() : sendRequestDirect();
  worker_->rxProxyProtocolDidStartLoading();
}

void RXProxyLoad::sendRequestByRXProxy() {
  path_ = Path::proxy;
  proxy_ = base::shared<NRVIpListManager>()->getCurrentIpOfType(spdyProxyIps);
  queue_.after(kProxySeconds, [weak = weak_from_this()] {
    if (const auto self = weak.lock()) self->leaveSilentProxy();
  });
  HttpRequest request =
      RXProxyManager::buildRXproxyRequest(request_, role_.isMainResource, role_.mainDocumentURL);
  if (!changesSomething(request_)) request.silence = std::min(request.silence, kProxySilence);
  transfer_ = base::shared<SPDYProtocol>()->start(
      request,
      role_.isMainResource ? ResourceType::mainResource : subResourceTypeForRequest(request_),
      transferEvents(), queue_);
}

void RXProxyLoad::leaveSilentProxy() {
  if (path_ != Path::proxy || !transfer_ || hasResponded_) return;
  const Error silence{platform::kHttpErrorDomain, platform::httpTimedOut};
  if (isRepeatable(silence)) didEnd(silence);
}

void RXProxyLoad::sendRequestDirect() {
  const auto& dns = base::shared<RXDNSManager>();
  if (!request_.url.startsWith("http:") || !dns->resolves(RXUtils::host(request_.url))) {
    return send(request_, Path::name);
  }
  isResolving_ = true;
  const auto self = shared_from_this();
  queue_.after(kDnsSeconds, [self, dns] {
    if (self->isResolving_) dns->noteSilence();
    self->didResolve(std::nullopt);
  });
  platform::Queue::global().async([self, dns] {
    self->queue_.async([self, rewritten = dns->rxDNSRequest(self->request_)] {  //
      self->didResolve(rewritten);
    });
  });
}

void RXProxyLoad::didResolve(const std::optional<HttpRequest>& rewritten) {
  if (!std::exchange(isResolving_, false)) return;
  rewritten ? send(*rewritten, Path::address) : send(request_, Path::name);
}

void RXProxyLoad::send(const HttpRequest& request, Path path) {
  if (!isActive()) return;
  if (const auto since = std::exchange(role_.startTime, std::nullopt)) {
    worker_->rxProxyProtocolDidResolveDNS(nowSeconds() - *since);
  }
  path_ = path;
  address_ = request.connectTo;
  hasBeenSent_ = false;
  transfer_ = RXNetwork::start(request, transferEvents(), queue_);
}

platform::HttpEvents RXProxyLoad::transferEvents() {
  const auto self = shared_from_this();
  return {.response = std::bind_front(&RXProxyLoad::didReceiveResponse, self),
          .data = std::bind_front(&RXProxyLoad::didReceiveData, self),
          .sent = [self](int64_t, int64_t) { self->hasBeenSent_ = true; },
          .end = std::bind_front(&RXProxyLoad::didEnd, self)};
}

void RXProxyLoad::dropTransfer() {
  if (transfer_) std::exchange(transfer_, nullptr)->abandon();
}

// --- Falling back ---

/// Whether the server can do nothing twice when the failed request is sent again.
bool RXProxyLoad::isRepeatable(const Error& error) const {
  if (!changesSomething(request_) || error.code == platform::httpRefused) return true;
  // Without a body, only the proxy's session tells that the request has left.
  return !hasBeenSent_ && (path_ == Path::proxy || !request_.body.isEmpty());
}

bool RXProxyLoad::fallsBackOn(const HttpResponse& response) {
  const int group = response.status / 100;
  if (path_ == Path::name) return false;
  if (path_ == Path::address) return group == 4 || (group == 5 && !changesSomething(request_));
  if (response.status == 803 || response.status == 805) {
    is803or805error_ = true;
    const QString domain = headerValue(response.headers, "q-direct-domain");
    base::shared<RXWhiteListUtils>()->rxProxyWhiteList.addHost(
        domain.contains("://") ? RXUtils::host(domain) : domain);
  }
  const bool isEmpty = headerValue(response.headers, "content-length").toLongLong() == 0;
  return group == 8 || (group == 4 && role_.isMainResource && isEmpty);
}

void RXProxyLoad::fallBack() {
  dropTransfer();
  if (path_ == Path::proxy) return sendRequestDirect();
  base::shared<RXDNSManager>()->handleBadRequest(request_.url, false);
  send(request_, Path::name);
}

/// A page that was meant for the proxy and had to come direct speaks against that server.
void RXProxyLoad::probeSPDYServerIfNeeded() const {
  if (!role_.isMainResource || path_ == Path::proxy) return;
  const bool hasFailed = directReason_ == DirectReason::none && !is803or805error_;
  base::postToMain([hasFailed, proxy = proxy_] {
    const auto& lists = base::shared<NRVIpListManager>();
    const auto& manager = base::shared<RXProxyManager>();
    if (!hasFailed || lists->getCurrentIpOfType(spdyProxyIps) != proxy) {
      return manager->checkIfNeedProbeSpdyServerOnDirectConnectSuccess();
    }
    lists->clearFrequencyControlTimer();
    manager->turnToNextProxyIp();
  });
}

// --- What a transfer tells ---

void RXProxyLoad::didReceiveResponse(HttpResponse response) {
  if (!isActive()) return;
  if (fallsBackOn(response)) return fallBack();
  if (!body_.begin(response)) return fail(kBrokenOff);
  if (hasResponded_) return;
  if (path_ == Path::proxy) {
    base::shared<RXProxyManager>()->addRXproxyInfo(response.headers, request_.url);
  }
  if (isRedirect(response)) return redirect(std::move(response));
  // A picture opened by itself is no page.
  if (path_ == Path::proxy && headerValue(response.headers, "Content-Type").startsWith("image")) {
    role_.isMainResource = false;
  }
  Error refusal;
  const bool goesOn = worker_->rxProxyProtocolDidReceiveResponse(response, refusal);
  if (!goesOn) removeHeader(response.headers, "Content-Length");
  if (goesOn || !refusal) deliver(std::move(response));
  if (!goesOn) end(refusal);
}

void RXProxyLoad::redirect(HttpResponse response) {
  const QUrl origin(request_.url);
  QUrl target = origin.resolved(QUrl::fromEncoded(headerValue(response.headers, "Location")));
  if (path_ == Path::address) {
    if (target == origin) base::shared<RXDNSManager>()->handleBadRequest(request_.url, true);
    if (target.host() == QUrl("//" + address_).host()) target.setHost(origin.host());
  }
  HttpRequest next = redirected(request_, target, response.status);
  worker_->rxProxyProtocolWillSendRequest(next, response);
  if (response.status == 302 && role_.isMainResource &&
      headerValue(response.headers, "Vary").isNull() &&
      headerValue(response.headers, "Age").isNull()) {
    base::shared<RXProxyURLProtocol>()->setUncachedRedirectTarget(next.url);
  }
  dropTransfer();
  probeSPDYServerIfNeeded();
  if (request_.followRedirects) return follow(std::move(next), response);
  // Parsing lower-cases a host, which the app's own links must be spared.
  if (next.url.startsWith("http")) setHeader(response.headers, "Location", next.url.toUtf8());
  setHeader(response.headers, "Content-Length", "0");
  deliver(std::move(response));
  end({});
}

/// The target is a new request, which the protocols are offered like any other.
void RXProxyLoad::follow(HttpRequest next, const HttpResponse& response) {
  if (next.properties[kRedirectsKey].toInt() > kMostRedirects) {
    return end({platform::kHttpErrorDomain, platform::httpTooManyRedirects});
  }
  if (request_.jar) request_.jar->take(response.headers, QUrl(request_.url));
  if (role_.isMainResource) base::shared<RXProxyURLProtocol>()->setCurrentMainURL(next.url);
  platform::HttpEvents events = client_;
  events.end = std::bind_front(&RXProxyLoad::end, shared_from_this());
  transfer_ = platform::HttpClient().start(next, std::move(events), queue_);
}

void RXProxyLoad::deliver(HttpResponse response) {
  hasResponded_ = true;
  if (role_.isUncached) setHeader(response.headers, "Cache-Control", "no-cache");
  if (client_.response) client_.response(response);
}

void RXProxyLoad::didReceiveData(const QByteArray& piece) {
  if (!isActive()) return;
  const auto fresh = body_.take(piece);
  if (!fresh) return fail(kBrokenOff);
  if (!fresh->isEmpty() && client_.data)
    client_.data(worker_->rxProxyProtocolDidReceiveData(*fresh));
}

void RXProxyLoad::didEnd(const Error& error) {
  if (!isActive()) return;
  if (error && path_ == Path::proxy) {
    // Until it has answered a probe, nobody else waits for it.
    const auto& lists = base::shared<NRVIpListManager>();
    if (lists->getCurrentIpOfType(spdyProxyIps) == proxy_) lists->disableSpdy();
  }
  if (error && path_ != Path::name && isRepeatable(error)) return fallBack();
  if (error || !body_.hasCaughtUp()) return fail(error ? error : kBrokenOff);
  transfer_.reset();
  if (role_.isMainResource) count(Statistic::pageView);
  worker_->rxProxyProtocolDidFinishLoading();
  probeSPDYServerIfNeeded();
  end({});
}

void RXProxyLoad::fail(const Error& error) {
  if (path_ == Path::address) base::shared<RXDNSManager>()->handleBadRequest(request_.url, false);
  worker_->rxProxyProtocolDidFailWithError(error);
  end(error);
}

// --- The end ---

void RXProxyLoad::cancel() {
  isStopped_ = true;
  queue_.async([self = shared_from_this()] { self->end(kCancelled); });
}

void RXProxyLoad::abandon() {
  isAbandoned_ = true;
  cancel();
}

void RXProxyLoad::end(const Error& error) {
  if (std::exchange(hasEnded_, true)) return;
  dropTransfer();
  worker_->rxProxyProtocolDidStopLoading();
  const platform::HttpEvents client = std::exchange(client_, {});
  if (client.end && !isAbandoned_) client.end(error);
}

}  // namespace webnet
