#pragma once

#include "platform/ui/Object.h"
#include "sdk/openplatform/auth/LoginResult.h"
#include "sdk/openplatform/auth/MarvaneSessionDelegate.h"

class MWWebViewLoadJs;

/// What an app holds of the user's authorisation at the open platform. Nothing of it is stored.
/// The setters tell the share API, too. Main thread.
class MarvaneSession {
 public:
  /// In server-side mode the token is an authorisation code, and there need be no open id.
  bool isServerSide = false;
  QDateTime expirationDate;
  /// With the account number it stands in for a token.
  QString skey;
  QVariantMap passData;
  QString userNick;
  ui::Weak<MarvaneSessionDelegate> sessionDelegate;

  /// Null when the app id that was given is none.
  const QString& appId() const { return appId_; }
  const QString& accessToken() const { return accessToken_; }
  const QString& openId() const { return openId_; }
  const QString& uin() const { return uin_; }
  const QString& encryToken() const { return encryToken_; }
  void setAccessToken(const QString& token);
  void setOpenId(const QString& openId);
  void setUin(const QString& uin);
  void setEncryToken(const QString& token);

  bool hasAccountKey() const { return !uin_.isEmpty() && !skey.isEmpty(); }
  bool isSessionValid() const;
  bool isOpenIdValid() const { return hasAccountKey() || !openId_.isNull(); }
  bool canCall() const { return isSessionValid() && isOpenIdValid(); }

 protected:
  void take(const openplatform::LoginResult& granted);

  QString appId_;

 private:
  QString accessToken_;
  QString openId_;
  QString uin_;
  QString encryToken_;
  std::shared_ptr<MWWebViewLoadJs> loadJs_;
};
