#pragma once

#include <mutex>

#include "base/net/HttpServer.h"
#include "platform/net/HttpClient.h"

namespace platform {

/// The web engine's one way out: an HTTP proxy on loopback, which serves nobody outside this
/// program. It decides what reaches the cloud, and hands plain-http requests to HttpClient, and so
/// to the URL protocols. It follows no redirect and adds no cookie, but for one: the engine does
/// both. Any thread.
class HttpGateway {
 public:
  HttpGateway();

  /// Gives the cookie that signs the user in at a page of the deployment's cloud on loopback; null
  /// for a page that needs none. Called on threads that may wait.
  using Login = std::function<QByteArray(const QUrl& page)>;
  static void setLogin(Login login);

  uint16_t port() const { return server_.port(); }
  /// Why the request for this address got no response, if it is among the latest that failed. The
  /// peer of the gateway only learns that it did.
  Error takeFailure(const QString& url);

 private:
  void serve(base::Connection& peer);
  void noteFailure(const QString& url, const Error& error);

  std::mutex mutex_;
  QList<std::pair<QString, Error>> failures_;
  base::LoopbackServer server_;
};

}  // namespace platform
