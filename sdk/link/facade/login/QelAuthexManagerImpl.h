#pragma once

#include <QList>

#include "platform/foundation/Queue.h"
#include "platform/foundation/Url.h"
#include "sdk/link/facade/login/NewQelMemSig.h"
#include "sdk/link/facade/login/QelBaseLoginManager.h"

class AuthexSdk_v2;

/// The password login. The login SDK checks the account and hands back its tickets; the long
/// connection exchanges one of them for the B2 ticket, which every later packet carries.
class QelAuthexManagerImpl final : public QelBaseLoginManager {
 public:
  /// `appid` is the app's number at the long-connection service.
  static std::shared_ptr<QelAuthexManagerImpl> make(std::shared_ptr<QelUniversalSDK> sdkInstance,
                                                    int32_t appid);
  QelAuthexManagerImpl(std::shared_ptr<QelUniversalSDK> sdkInstance, int32_t appid);

  static std::shared_ptr<AuthexSdk_v2> getAuthexSdk();

  // ---- Logging in.
  int loginWithInfo(const QelLoginDictionary& info,
                    std::shared_ptr<QelLoginResultDelegate> delegate) override;
  int submitVerifyCode(const QString& code);
  void refreshVerifyCode();
  int autoLoginWithAccount(const QString& account) override;
  void resetLogin() override;

  // ---- Accounts and tickets.
  QVariant getLoginInfo(QelLoginInfoType type) const override;
  QelLoginState getUserLoginState(const QString& account) const override;
  void clearLoginInfo(const QString& account) override;
  int refreshAuthexSig(uint32_t sigBitmap);
  bool isSigValid(uint32_t sigType, const QString& account) const;
  QVariantMap getAllUserLoginInfo(uint32_t sigBitmap) const;
  QString lastLoginUser() const;
  void setFaceImgType(uint16_t type);
  bool addSKeyDomain(const QString& domain);
  QList<std::shared_ptr<NewQelMemSig>> getSKeyByDomain(const QString& domain) const;

  // ---- Quick login: for another app, and through another app.
  using QuickLoginBlock = std::function<void(const platform::Url&)>;
  bool canQuickLogin() const;
  int quickLogin(QuickLoginBlock block, uint32_t dstAppid, uint32_t dstSubAppid,
                 const QString& dstSourceApplication, const QString& dstScheme, double timeout,
                 const QString& timeoutScheme);
  bool canQuickLoginWithScheme(const QString& scheme) const;
  bool quickLoginWithScheme(const QString& scheme, int32_t useApp);
  int quickLoginWithAPP(const QelLoginDictionary& info,
                        std::shared_ptr<QelLoginResultDelegate> delegate);
  QString getQuickLoginAdUrl(const QString& first, const QString& bundleId) const;
};
