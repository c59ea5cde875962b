#pragma once

#include <map>
#include <mutex>
#include <string>

#include "base/net/ArrivingBytes.h"
#include "base/net/HttpServer.h"
#include "base/net/LoopbackServer.h"
#include "service/access/AccessServer.h"

namespace service {

/// All that phones speak with the cloud; the first bytes of a connection tell what it is. Packets
/// for the access server come by the long connection or by posts. Other HTTP requests and other
/// protocols go to the handlers that are given. Any thread.
class PhoneProtocols {
 public:
  /// By how their connections begin.
  using Others = std::map<std::string, base::LoopbackServer::Handler>;
  /// Who brings what the cloud has agreed to take. Only then may it be large. nullopt for all else.
  using SenderOf = std::function<std::optional<uint64_t>(const base::HttpRequest& head)>;

  PhoneProtocols(AccessServer& server, base::HttpServer::Handler http, Others others = {},
                 SenderOf senderOf = {})
      : server_(server),
        http_(std::move(http)),
        others_(std::move(others)),
        senderOf_(std::move(senderOf)) {}

  /// Until the connection ends.
  void serve(base::Connection& connection);

 private:
  void serveLongConnection(base::Connection& connection);
  /// Whether the body may come.
  std::shared_ptr<base::ArrivingBytes::Message> admit(const base::HttpRequest& head, size_t size);
  /// Of what each user may send at once; those who have not signed in have the share of user 0.
  std::shared_ptr<base::ArrivingBytes::Message> shareOf(uint64_t user);
  std::optional<base::HttpResponse> answerPost(const base::HttpRequest& request,
                                               base::Connection& connection);

  AccessServer& server_;
  const base::HttpServer::Handler http_;
  const Others others_;
  const SenderOf senderOf_;
  std::mutex mutex_;
  std::map<uint64_t, base::ArrivingBytes> shares_;
};

}  // namespace service
