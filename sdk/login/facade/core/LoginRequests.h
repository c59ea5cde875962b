#pragma once

#include <QVariant>

#include "sdk/login/facade/core/UserLoginProcess.h"

/// Puts into a session's engine what a step needs, picks the credential and sends the step. Each
/// gives an AuthexResult; ending a login that did not start is left to the caller. On the login
/// queue.
class LoginRequests {
 public:
  explicit LoginRequests(UserLoginProcess& session);

  // On an idle session.

  /// The password has the type that the flag calls for.
  int loginWithPasswd(const LoginRequest& request, const QVariant& password, int loginFlag);
  int loginByExchangeSig(const LoginRequest& request);
  int loginByJumpBuffer(const QByteArray& buffer, LoginRequest request);
  int loginByD2(const MemSig& tgt, const MemSig& d2, const LoginRequest& request);
  /// Gets a password ticket for another app.
  int quickLoginStart(const LoginRequest& request, const AuthexTlv_0x148& requester);
  int checkSmsVerifyLoginAccount(const LoginRequest& request);

  // On a session that waits for the host.

  int refreshPictureData();
  int checkPictureAndLogin(const QString& code);
  int checkWebVerifyAndLogin(const QByteArray& ticket);
  int refreshSmsCode(uint32_t smsAppid, uint8_t mobileType);
  int checkSmsCodeAndLogin(const QString& code, uint8_t verifyType);
  int refreshSmsVerifyLoginCode();
  int checkSmsVerifyLoginCode(const QString& code);

  // What a reply asks of the SDK itself.

  /// Also after the name has been looked up.
  int sendPassword();
  int answerChallenge();
  int negotiateSecGUID();

 private:
  using State = UserLoginProcess::State;

  void address(uint32_t uin, uint32_t sigBitmap);
  void setSKeyDomain();
  void setLocalDA1(uint32_t uin);
  void setTGTQR(uint32_t uin);
  /// False when the server has not sent salt and seed.
  bool setSecGUID();
  /// Into the login, with its no-picture signature.
  bool loadPasswordTicket(const QByteArray& pwdSig, uint32_t uin);
  bool makePasswordTicket(std::optional<uint32_t> uin);
  int send(const char* name, UserLoginProcess::Step step);

  UserLoginProcess& session_;
  UserLoginProcess::Login& login_;
  AuthexProtocol& engine_;
  AuthexPlatformInfo& platform_;
};
