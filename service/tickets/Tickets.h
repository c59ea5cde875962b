#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/Clock.h"

namespace service {

/// What a client shows to prove who it is. Each kind is valid only for its own purpose.
enum class TicketKind {
  // Of the access server.
  b2 = 1,
  authorisation,
  accessToken,
  refreshToken,
  // Of the login server.
  password,        // stands for the password
  ticketGranting,  // buys other tickets, and is the token of the long connection
  session,         // encrypts the side channel and buys a B2
  d2,
  web,  // for services that this cloud does not run
};

/// Makes tickets and reads them when they come back. They are signed with the service's secret, so
/// it keeps no list of them and knows them after a restart. Any thread.
class Tickets {
 public:
  explicit Tickets(std::string secret) : secret_(std::move(secret)) {}

  /// Text. User 0 stands for somebody who has not signed in.
  std::string issue(TicketKind kind, uint64_t user, base::Millis life) const;

  struct Holder {
    uint64_t user = 0;
    bool expired = false;
  };
  /// nullopt when nobody here has issued it.
  std::optional<Holder> open(TicketKind kind, std::string_view ticket) const;

  /// The 16 bytes under which the holder of a ticket talks to the service.
  std::string key(std::string_view ticket) const;
  /// The name of a user for other applications: says nothing about the number.
  std::string openId(uint64_t user) const;

 private:
  std::string sign(std::string_view purpose, std::string_view text) const;
  const std::string secret_;
};

}  // namespace service
