#pragma once

#include <mutex>

#include "base/net/HttpServer.h"
#include "platform/net/HttpClient.h"

namespace platform {

/// An HTTP proxy on loopback that hands plain-http requests to HttpClient, and so to the URL
/// protocols. It exists for the web engine, which accepts no other way in, and serves nobody
/// outside this program. It follows no redirect and adds no cookie, but for one: the engine does
/// both. Any thread.
class HttpGateway {
 public:
  HttpGateway();

  /// Gives the cookie that signs the user in at a page of the deployment's cloud on loopback; null
  /// for a page that needs none. It must not lie in the engine, where a page of any other program
  /// on this host could read it: cookies know no ports. Called on threads that may wait.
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
