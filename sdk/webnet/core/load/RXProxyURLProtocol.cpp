#include "sdk/webnet/core/load/RXProxyURLProtocol.h"

#include <QRegularExpression>

#include "sdk/webnet/core/common/RXNetwork.h"
#include "sdk/webnet/core/load/RXProxyLoad.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet {
namespace {

using platform::headerValue;
using platform::HttpRequest;

constexpr qsizetype kMostExpected = 8;

QString canonicalUrl(const QString& url) {
  static const QRegularExpression parts(R"(\A(https?://)([^/?#]*@)?([^/?#]+)/?(.*)\z)",
                                        QRegularExpression::CaseInsensitiveOption);
  const auto match = parts.match(url);
  if (!match.hasMatch()) return url;
  return match.captured(1).toLower() + match.captured(2) + match.captured(3).toLower() + '/' +
         match.captured(4);
}

}  // namespace

bool RXProxyURLProtocol::isRXWebViewRequest(const HttpRequest& request) {
  static const QStringList schemes{"http", "https", "ftp"};
  return headerValue(request.headers, "User-Agent").contains(kUserAgentToken) &&
         schemes.contains(request.url.section(':', 0, 0), Qt::CaseInsensitive);
}

HttpRequest RXProxyURLProtocol::canonicalRequestForRequest(HttpRequest request) {
  request.url = canonicalUrl(request.url);
  platform::HttpHeaders defaults{
      {"Accept", "*/*"}, {"Accept-Encoding", "identity"}, {"Accept-Language", "zh-CN"}};
  if (!request.body.isEmpty()) {
    defaults.emplace_back("Content-Type", "application/x-www-form-urlencoded");
    defaults.emplace_back("Content-Length", QByteArray::number(request.body.size()));
  }
  for (const auto& header : defaults) {
    if (headerValue(request.headers, header.first).isNull()) request.headers.append(header);
  }
  return request;
}

void RXProxyURLProtocol::startProxyWithWorker(RXProtocolWorker::Maker makeWorker) {
  std::call_once(started_, [&] {
    makeWorker_ = std::move(makeWorker);
    judge_ = makeWorker_();
    add(shared_from_this());
  });
}

void RXProxyURLProtocol::setCurrentMainURL(const QString& url, std::optional<double> startTime) {
  const std::lock_guard lock(mutex_);
  mainDocumentURL_ = canonicalUrl(url);
  expected_.prepend({mainDocumentURL_, startTime});
  if (expected_.size() > kMostExpected) expected_.removeLast();
}

void RXProxyURLProtocol::setUncachedRedirectTarget(const QString& url) {
  const std::lock_guard lock(mutex_);
  uncachedTarget_ = canonicalUrl(url);
}

void RXProxyURLProtocol::addTrustHost(const QString& url) {
  const QString host = RXUtils::host(url);
  const std::lock_guard lock(mutex_);
  if (!host.isEmpty()) trustedHosts_.insert(host);
}

bool RXProxyURLProtocol::isTrustHost(const QString& host) const {
  const std::lock_guard lock(mutex_);
  return trustedHosts_.contains(host);
}

bool RXProxyURLProtocol::canInitWithRequest(const HttpRequest& request) {
  return !request.properties.contains(kHandledKey) && !request.sink &&
         isRXWebViewRequest(request) && judge_->rxProxyProtocolCanInitWithRequest(request);
}

std::shared_ptr<platform::HttpCall> RXProxyURLProtocol::start(const HttpRequest& given,
                                                              platform::HttpEvents events,
                                                              const platform::Queue& queue) {
  HttpRequest request = canonicalRequestForRequest(given);
  for (const auto& [name, value] : judge_->rxProxyProtocolAddCustomHTTPHeader(request)) {
    setHeader(request.headers, name, value);
  }
  std::unique_lock lock(mutex_);
  RXProxyLoad::Role role;
  // Another site might belong to another page, and must not learn of this one.
  if (RXUtils::host(mainDocumentURL_) == RXUtils::host(request.url)) {
    role.mainDocumentURL = mainDocumentURL_;
  }
  // The engine asks for icons and the last page's rest in between, so others do not use it up.
  const auto found = std::ranges::find_if(expected_, [&](const MainResource& each) {
    return RXUtils::isEqualIgnoringFragment(each.url, request.url);
  });
  if (found != expected_.end()) {
    role.isMainResource = true;
    role.startTime = found->startTime;
    expected_.erase(found);
  }
  role.isUncached = RXUtils::isEqualIgnoringFragment(uncachedTarget_, request.url);
  if (role.isUncached) uncachedTarget_.clear();
  lock.unlock();
  return RXProxyLoad::start(std::move(request), std::move(role), makeWorker_(), std::move(events),
                            queue);
}

}  // namespace webnet
