#pragma once

#include <string>

#include "base/net/ArrivingBytes.h"
#include "base/net/HttpServer.h"
#include "base/net/LoopbackServer.h"
#include "service/access/AccessServer.h"

namespace service {

/// One loopback port on which clients reach the access server, by the long connection or by posts.
/// Other HTTP requests go to the handler that is given, and so do connections to the login server.
class AccessPort {
 public:
  AccessPort(AccessServer& server, base::HttpServer::Handler others,
             base::HeldPort port = base::HeldPort(), base::LoopbackServer::Handler logins = {});

  uint16_t port() const { return listener_.port(); }
  const std::string& address() const { return listener_.address(); }

 private:
  void serve(base::Connection& connection);
  void serveLongConnection(base::Connection& connection);
  /// Whether the body may come.
  std::shared_ptr<base::ArrivingBytes::Message> admit(const base::HttpRequest& head, size_t size,
                                                      base::Connection& connection);
  std::optional<base::HttpResponse> answerPost(const base::HttpRequest& request,
                                               base::Connection& connection);

  AccessServer& server_;
  const base::HttpServer::Handler others_;
  const base::LoopbackServer::Handler logins_;
  base::ArrivingBytes arriving_;  // in posts
  base::ArrivingBytes packets_;   // on the long connections
  base::LoopbackServer listener_;
};

}  // namespace service
