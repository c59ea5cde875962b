#pragma once

#include <QDateTime>
#include <source_location>

#include "sdk/link/facade/NewQelLoginDelegate.h"
#include "sdk/link/facade/QelSDK.h"
#include "sdk/link/facade/login/NewQelMemSig.h"

class AuthexSdk_v2;
class QelAuthexManagerImpl;

/// The one object through which the app logs, signs in and sends: the link with all that QelSDK
/// offers, and one set of login operations over whichever login manager is current. Any thread.
///
/// Asking for it opens the daily log, so do that first at start; platform::log() is the short form
/// of its log call. Operations that only password logins have do nothing under other login types.
class NewQelSdkHelper final : public QelSDK {
 public:
  static const std::shared_ptr<NewQelSdkHelper>& sharedInstance();

  /// Leaves the password login selected.
  void setAppInfo(const QelAppInfo& info) override;
  void resetQelSession();
  void resetQelConnection(bool reconnect);
  void resetQelConnectionIfNeeded() { startQelConnection(); }

  // ---- The log.

  /// Levels run from 0 (errors) to 3 (details); a null module is left out of the line.
  void log(int level, const QString& module, const QVariantMap& extraFields, const QString& message,
           std::source_location place = std::source_location::current()) const;
  /// Sends the last 24 hours, or the time given, with the "title" and "content" of the config.
  void uploadLogWithConfig(const QVariantMap& config);
  void uploadLogWithConfig(const QVariantMap& config, const QDateTime& begin, const QDateTime& end);

  // ---- Logging in and out. A login answers 0 when it has begun.

  void setLoginAccType(QelLoginType type) { setLoginType(type); }
  int loginWithInfo(const QelLoginDictionary& info, std::shared_ptr<NewQelLoginDelegate> delegate);
  int loginWithPasswordMD5(const QString& account, const QString& passwordMD5, bool forceVerifyPwd,
                           std::shared_ptr<NewQelLoginDelegate> delegate);
  /// Resumes an account with its stored tickets; no delegate hears of it.
  void setCurUid(const QString& account);
  void setLoginAccount(const QString& account) { setCurUid(account); }
  void resetLogin();
  void logout();
  void clearUserLoginData(const QString& account);
  void refreshVerifyCode();
  void submitVerifyCode(const QString& code);

  // ---- The account and its tickets.

  /// Invalid when it is not known.
  QVariant getLoginResInfoKey(QelLoginInfoType key) const;
  QVariant getCurrentAccount() const { return getLoginResInfoKey(QelLoginInfoType::Uin); }
  QVariant getSTKey() const;
  QVariant getSigByType(int32_t sigType) const;
  QelLoginState getUserLoginState(const QString& account) const;
  bool isUserLogin(const QString& account) const {
    return getUserLoginState(account) == QelLoginState::Online;
  }
  /// 0 stands for all tickets. True when a renewal is under way; it ends in the notification
  /// "ExchangeSigSuccess" or "ExchangeSigFailed".
  bool renewSig(uint32_t sigType);
  bool renewAllSig() { return renewSig(0); }
  bool isSigValid(uint32_t sigType, const QString& account) const;
  QString lastAuthexUser() const;
  void setFaceImgType(uint16_t type);
  /// A web domain whose key is fetched with each login.
  bool addSKeyDomain(const QString& domain);
  QList<std::shared_ptr<NewQelMemSig>> getSKeyByDomain(const QString& domain) const;
  /// Hands the stored logins back to an older version of the app.
  static void synchronizeLoginInfoToOldFormat();

  // ---- Quick login through the messenger app, and for other apps.

  bool canQuickLoginWithAPP(const QString& scheme) const;
  bool quickLogin(const QString& scheme);
  int quickLoginWithAPP(const platform::Url& url, std::shared_ptr<NewQelLoginDelegate> delegate);
  bool canQuickLogin() const;
  int quickLogin(std::function<void(const platform::Url&)> block, uint32_t dstAppid,
                 uint32_t dstSubAppid, const QString& dstSourceApplication,
                 const QString& dstScheme, double timeout, const QString& timeoutScheme);
  QVariantMap getQuickLoginAdUrl(const QString& account, const QString& bundleId) const;

  // ---- The login SDK itself.

  std::shared_ptr<AuthexSdk_v2> getAuthexSdk() const;
  void setAuthexLogLevel(int level);
  /// One login server in place of all others.
  void setAuthexServer(const QString& host, uint16_t port);

 private:
  /// Calls the current manager when it is of the operation's class; else answers 0, false or none.
  template <class Manager, class Operation, class... Arguments>
  auto ask(Operation Manager::*operation, Arguments&&... arguments) const;
};
