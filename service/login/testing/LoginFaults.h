#pragma once

#include "service/common/testing/FaultQueue.h"
#include "service/login/LoginServer.h"

namespace service {

/// Bytes to send. Neither bytes nor a close: silence.
struct LoginReply {
  std::string bytes{};
  bool closes = false;
};

/// How the next frame is treated instead of being answered. Reports are spared.
struct LoginFault {
  enum Kind {
    none,
    silent,
    close,
    damaged,  // a bit of the answer is flipped
    code,     // answered with the reply code; 180 tells clients to leave out the key exchange
  };
  Kind kind = none;
  uint8_t replyCode = 0;
  /// Goes with the code, for demands that the server never makes: a list of records after a step,
  /// the payload on the side channel.
  QByteArray content{};
  int times = 1;
};

/// Stands between a login server and its clients, and misbehaves in the server's place. Any thread.
class LoginFaults : public FaultQueue<LoginFault> {
 public:
  /// The keys are the server's.
  LoginFaults(LoginServer& server, LoginKeys keys, std::string ticketSecret)
      : server_(server), keys_(std::move(keys)), tickets_(std::move(ticketSecret)) {}

  LoginReply answer(std::string_view frame);

 private:
  QByteArray channelReply(const TransportRequest& request, const LoginFault& fault) const;

  LoginServer& server_;
  const LoginKeys keys_;
  const Tickets tickets_;
};

}  // namespace service
