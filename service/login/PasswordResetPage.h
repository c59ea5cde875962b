#pragma once

#include "base/net/HttpServer.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"

namespace service {

/// The web page that removes a forgotten separate password. That password is there for the case
/// that the login password is stolen, so the proof is a code sent to the account's phone. One
/// thread at a time.
class PasswordResetPage {
 public:
  PasswordResetPage(LoginAccounts& accounts, SmsOutbox& outbox, Cloud& cloud)
      : accounts_(accounts), outbox_(outbox), cloud_(cloud) {}

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  struct Reset {
    uint32_t uin;
    SmsCode code;
  };

  std::string sendCode(const QString& accountText);
  std::string checkCode(const QByteArray& token, const QString& digits);

  LoginAccounts& accounts_;
  SmsOutbox& outbox_;
  Cloud& cloud_;
  Pending<Reset> resets_;
};

}  // namespace service
