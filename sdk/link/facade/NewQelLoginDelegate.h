#pragma once

#include "sdk/link/facade/login/QelLoginProtocol.h"

/// Who has logged in, for delegates that take the older form of the result.
struct TovraLoginUserInfo {
  uint32_t dwUserUin = 0;
  QString sUserMainAccount;
  uint16_t wFaceId = 0;
  uint8_t cAge = 0;
  uint8_t cGender = 0;
  QString sNickName;
};

/// Hears how the login that it was given to goes on, and of no later one. On main, in the order of
/// the events; where a result has two forms, the one with the account comes first.
class NewQelLoginDelegate {
 public:
  virtual ~NewQelLoginDelegate() = default;
  virtual void loginSucceedAccount(const QelLoginDictionary& /*resInfo*/,
                                   const TovraLoginUserInfo& /*user*/) {}
  virtual void loginSucceed(QelLoginType /*type*/, const QelLoginDictionary& /*resInfo*/) {}
  virtual void loginFailedAccount(const QelLoginDictionary& /*reqInfo*/,
                                  const QString& /*account*/) {}
  virtual void loginFailed(const QelErrorDictionary& /*error*/,
                           const QelLoginDictionary& /*reqInfo*/) {}
  virtual void inputPassword() {}
  virtual void needVerifyCode(const QByteArray& /*picture*/, const QString& /*wording*/) {}
};
