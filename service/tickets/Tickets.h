#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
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
  web,        // for web pages
  noPicture,  // opens nothing: phones keep it in the clear, to be spared a picture
};

/// One sign-in of a user on one device. Each ticket names it, so that all of them end together.
struct TicketLogin {
  /// 0 stands for somebody who has not signed in.
  uint64_t user = 0;
  std::string id{};
  /// The user's seal when it began.
  std::string seal{};
};

/// Makes tickets and reads them when they come back. They are signed with the service's secret, so
/// it keeps no list of them and knows them after a restart. Any thread.
class Tickets {
 public:
  /// What the user's tickets are sealed with: a new seal ends all earlier logins of the user.
  /// nullopt for a login that has ended alone.
  using SealOf = std::function<std::optional<std::string>(uint64_t user, const std::string& login)>;
  explicit Tickets(
      std::string secret, SealOf sealOf = [](uint64_t, const std::string&) { return ""; })
      : secret_(std::move(secret)), sealOf_(std::move(sealOf)) {}

  TicketLogin begin(uint64_t user) const;
  /// Text.
  std::string issue(TicketKind kind, const TicketLogin& login, base::Millis life) const;

  struct Holder : TicketLogin {
    bool expired = false;
  };
  /// nullopt when nobody here has issued it, or its login has ended.
  std::optional<Holder> open(TicketKind kind, std::string_view ticket) const;

  /// The 16 bytes under which the holder of a ticket talks to the service.
  std::string key(std::string_view ticket) const;
  /// The name of a user for other applications: says nothing about the number.
  std::string openId(uint64_t user) const;

 private:
  std::string sign(std::string_view purpose, std::string_view text) const;
  const std::string secret_;
  const SealOf sealOf_;
};

}  // namespace service
