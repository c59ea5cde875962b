#pragma once

#include <QSet>
#include <mutex>

#include "platform/net/UrlProtocol.h"
#include "sdk/webnet/core/load/RXProtocolWorker.h"

namespace webnet {

/// Ends the User-Agent header of every request of the library's web views.
inline const QByteArray kUserAgentToken = " RXWebViewType/1";

/// Takes the requests of the library's web views, and no others, and makes an RXProxyLoad of each.
/// Shared; any thread.
class RXProxyURLProtocol final : public platform::UrlProtocol,
                                 public std::enable_shared_from_this<RXProxyURLProtocol> {
 public:
  static bool isRXWebViewRequest(const platform::HttpRequest& request);
  /// Lower-case scheme and host, a path, and the default headers.
  static platform::HttpRequest canonicalRequestForRequest(platform::HttpRequest request);

  /// The first call counts.
  void startProxyWithWorker(RXProtocolWorker::Maker makeWorker);
  /// The next request for this URL is a page's main resource. The start time, in seconds since
  /// 1970, is that of the user's action.
  void setCurrentMainURL(const QString& url, std::optional<double> startTime = std::nullopt);
  /// The response to the next request for this URL must not be cached: it follows a main
  /// resource's 302, which the engine would otherwise keep with it.
  void setUncachedRedirectTarget(const QString& url);

  /// Remembered only: their certificates are checked like all others.
  void addTrustHost(const QString& url);
  bool isTrustHost(const QString& host) const;

  bool canInitWithRequest(const platform::HttpRequest& request) override;
  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override;

 private:
  // Set before the protocol is registered, and never again.
  RXProtocolWorker::Maker makeWorker_;
  std::unique_ptr<const RXProtocolWorker> judge_;
  std::once_flag started_;

  struct MainResource {
    QString url;
    std::optional<double> startTime;
  };

  mutable std::mutex mutex_;
  QString mainDocumentURL_;
  /// Their requests are still to come, the latest first. Several pages may load at once.
  QList<MainResource> expected_;
  QString uncachedTarget_;
  QSet<QString> trustedHosts_;
};

}  // namespace webnet
