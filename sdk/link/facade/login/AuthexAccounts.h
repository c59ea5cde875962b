#pragma once

#include <QList>
#include <memory>

#include "sdk/link/facade/login/NewQelMemSig.h"
#include "sdk/link/facade/login/QelAuthexUserInfo.h"
#include "sdk/link/facade/login/QelLoginProtocol.h"

class AuthexSdk_v2;
class AuthexSDKWrapper;
class QelLoginResourceManager;

/// What is stored of the accounts that log in by password: their tickets in the login SDK, their B2
/// in the resource store. A `uid` is the account's number; an `account` is what the user typed. Any
/// thread; reading never waits for a queue.
class AuthexAccounts {
 public:
  explicit AuthexAccounts(const AuthexSDKWrapper& wrapper);

  static bool isNameAccount(const QString& account);
  /// Empty for a name that has never logged in.
  QString getUidByAccount(const QString& account) const;

  /// Invalid for what the account lacks, and for types that are not stored here.
  QVariant value(const QString& uid, QelLoginInfoType type) const;
  bool isSigValid(uint32_t sigType, const QString& account) const;
  QelLoginState storedState(const QString& uid) const;
  QList<std::shared_ptr<NewQelMemSig>> webKeys(const QString& uid, const QString& domain) const;
  /// By uid: "uin", "account", and each ticket of the bitmap under its name.
  QVariantMap allTickets(uint32_t sigBitmap) const;

  /// Marks the account as signed in.
  void storeB2(const QString& account, const QString& uid, const QByteArray& b2,
               const QByteArray& b2Key) const;
  void removeB2(const QString& uid) const;

 private:
  QVariant ticket(const QString& uid, uint32_t sigType, bool getSigKey = false) const;
  std::shared_ptr<QelAuthexUserInfo> userInfo(const QString& uid) const;

  const std::shared_ptr<AuthexSdk_v2> sdk_;
  const uint32_t serviceAppid_;
  const std::shared_ptr<QelLoginResourceManager> store_;
};
