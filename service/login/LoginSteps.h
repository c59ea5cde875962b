#pragma once

#include "sdk/login/wire/LoginFrame.h"
#include "service/login/Challenge.h"
#include "service/login/LoginPictures.h"
#include "service/login/LoginTickets.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"

namespace service {

/// Answers the steps of a login. A password login passes these gates in order, each only where it
/// applies: picture, challenge, the password itself, device lock. Tickets buy new ones at once. One
/// thread at a time.
class LoginSteps {
 public:
  /// After so many wrong passwords in a row, each further try costs a picture, then a challenge
  /// too.
  static constexpr int kTriesBeforePicture = 3;
  static constexpr int kTriesBeforeChallenge = 6;

  LoginSteps(LoginAccounts& accounts, const LoginTickets& tickets, SmsOutbox& outbox)
      : accounts_(accounts), tickets_(tickets), outbox_(outbox) {}

  struct Reply {
    uint8_t code = 0;
    TlvList records{};
  };
  Reply answer(uint32_t uin, const LoginRequestBody& request);
  /// What a person would read off the latest picture.
  const QString& lastLetters() const { return lastLetters_; }

 private:
  /// A login that waits for the user.
  struct Login {
    enum Gate { picture, challenge, password, sms, deviceSecret, smsLoginCode, smsLoginPassword };
    Gate gate = password;
    uint32_t uin = 0;
    /// What it becomes. A reset of the password ends it already while it waits.
    TicketLogin login{};
    /// The records of the request that carried the password.
    TlvList request{};
    QByteArray token{};
    /// What the open gate expects: letters, a number, or the key of a password block.
    QByteArray expected{};
    std::optional<SmsCode> code{};
    /// From the password block, once it is open.
    QByteArray replyKey{};
  };

  /// The first steps.
  Reply password(uint32_t uin, const TlvList& request);
  Reply nameToUin(const TlvList& request);
  Reply beginSmsLogin(const TlvList& request);
  Reply exchangePasswordTicket(uint32_t uin, const TlvList& request, bool isQuickLogin);
  Reply exchangeTgt(uint32_t uin, const TlvList& request, bool withD2);

  /// The steps of a login that waits.
  Reply resume(Login& login, LoginSubCommand step, const TlvList& request);
  Reply checkPicture(Login& login, const TlvList& request);
  Reply checkChallenge(Login& login, const TlvList& request);
  Reply checkSms(Login& login, const TlvList& request);
  Reply checkSmsLoginCode(Login& login, const TlvList& request);
  Reply admitDevice(Login& login, const TlvList& request);

  /// The gates.
  Reply askPicture(Login& login);
  Reply askChallenge(Login& login);
  Reply checkPassword(Login& login);
  Reply checkDevice(Login& login, const LoginAccount& account);
  Reply askSms(Login& login);
  Reply askSmsLoginCode(Login& login);

  Login& begin(Login login);
  static Reply demand(Login& login, Login::Gate gate, uint8_t code);
  Reply succeed(const Login& login);
  /// Forgets the login.
  Reply end(const Login& login, Reply reply);

  LoginAccounts& accounts_;
  const LoginTickets& tickets_;
  SmsOutbox& outbox_;
  Pending<Login> logins_;
  QString lastLetters_;
};

}  // namespace service
