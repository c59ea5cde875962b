#pragma once

#include "base/net/HttpServer.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"

namespace service {

/// The web page on which a forgotten password is reset. The proof is a code sent to the account's
/// phone: it stands in for the account's password, and the separate one is there for the case that
/// that one is stolen. One thread at a time.
class PasswordResetPage {
 public:
  enum class Password { ofAccount, separate };

  PasswordResetPage(Password password, LoginAccounts& accounts, SmsOutbox& outbox, Cloud& cloud)
      : password_(password), accounts_(accounts), outbox_(outbox), cloud_(cloud) {}

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  struct Reset {
    uint32_t uin;
    SmsCode code;
  };
  struct Texts;

  const Texts& texts() const;
  std::string codeForm(const std::string& notice, const QByteArray& token,
                       const QString& typedCode = {}) const;
  std::string sendCode(const QString& accountText);
  std::string reset(const QByteArray& token, const QString& digits, const QString& newPassword);

  const Password password_;
  LoginAccounts& accounts_;
  SmsOutbox& outbox_;
  Cloud& cloud_;
  Pending<Reset> resets_;
};

}  // namespace service
