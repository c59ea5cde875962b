#pragma once

#include <deque>
#include <mutex>

#include "base/net/HttpServer.h"
#include "platform/ciphers/RsaKey.h"
#include "sdk/webnet/wire/Structures.h"
#include "sdk/webnet/wire/UniPacket.h"

namespace service {

/// Gives the web view library its identity, its endpoints and its host lists. Tokens last as long
/// as the program; a phone with an older one gets status 700 and exchanges a new key. Any thread.
class EnvelopeServer {
 public:
  struct Offer {
    std::vector<std::string> envelopeServers;
    std::vector<std::string> proxies;
    /// Host patterns by webnet::DomainType.
    std::map<int32_t, std::vector<std::string>> domains;
  };

  EnvelopeServer(platform::RsaKey key, Offer offer)
      : key_(std::move(key)), offer_(std::move(offer)) {}

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  /// Empty when the token is unknown.
  std::string keyOf(const std::string& token);
  std::string newToken(const std::string& aesKey);
  webnet::UniPacket respond(const webnet::UniPacket& call) const;
  webnet::NrvRouteIPListRsp routes(const webnet::NrvRouteIPListReq& request) const;

  const platform::RsaKey key_;
  const Offer offer_;
  std::mutex mutex_;
  std::deque<std::pair<std::string, std::string>> tokens_;
};

}  // namespace service
