#pragma once

#include <memory>

#include "platform/net/HttpClient.h"

namespace platform {

/// A request property: the sender has a cookie store of its own, so the shared jar neither adds to
/// the request nor takes from the response.
inline const QString kManagesCookies = QStringLiteral("ManagesCookies");

/// Whether the header belongs to one connection, and so ends at whoever passes a message on.
bool isHopByHop(const QByteArray& name);

/// Another way for some requests to travel. HttpClient offers each request to the registered
/// protocols, the latest first, before its own transport gets it. A protocol that sends a request
/// on through HttpClient marks it with a property, so as not to be offered it again. Any thread.
class UrlProtocol : public HttpTransport {
 public:
  virtual bool canInitWithRequest(const HttpRequest& request) = 0;

  /// For this program. Registering twice changes nothing.
  static void add(std::shared_ptr<UrlProtocol> protocol);
  static void remove(const std::shared_ptr<UrlProtocol>& protocol);
  /// None when no protocol wants the request.
  static std::shared_ptr<UrlProtocol> forRequest(const HttpRequest& request);
};

}  // namespace platform
