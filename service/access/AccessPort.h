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
  /// Whether the cloud has agreed to what a request brings. Only then may it be large, and takes
  /// nothing from the memory that all strangers share. May look at the beginning of the body.
  using Expects = std::function<bool(const base::HttpRequest& head, base::Connection& body)>;

  AccessPort(AccessServer& server, base::HttpServer::Handler others,
             base::HeldPort port = base::HeldPort(), base::LoopbackServer::Handler logins = {},
             Expects expects = {});

  uint16_t port() const { return listener_.port(); }
  const std::string& address() const { return listener_.address(); }
  /// Also for those who come through a SocketFolder.
  void listenIn(const std::filesystem::path& folder) { listener_.listenIn(folder); }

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
  const Expects expects_;
  const base::ArrivingBytes strangers_;
  const base::ArrivingBytes expected_;  // also all that comes from users who have signed in
  base::LoopbackServer listener_;
};

}  // namespace service
