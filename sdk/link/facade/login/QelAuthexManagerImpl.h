#pragma once

#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Url.h"
#include "sdk/link/facade/login/AuthexAccounts.h"
#include "sdk/link/facade/login/QelBaseLoginManager.h"

struct AuthexErrInfo;
class AuthexHandOver;
class AuthexLoginReporter;
class QelAuthexManager;

/// The password login, in two stages: the login SDK checks the account and hands back its tickets;
/// the long connection exchanges one of them for the B2 ticket, which every later packet carries.
///
/// Any thread but the SDK task and the login SDK's queue may change the login; getters may be
/// called there too. Every change is one step on the driver's own queue, which may wait for those
/// two, and the delegate is called there. Each login, renewal and reset begins a new attempt;
/// results of an earlier one are dropped.
///
/// Posts on the main queue: "ExchangeSigSuccess" and "ExchangeSigFailed" when a renewal ends,
/// "QelNeedRelogin" when the account is lost by it, "LoginFailEvent" after three failed B2 requests
/// in a row, "QELKVODataUpdateMsgNotify" when there are new tickets.
class QelAuthexManagerImpl final : public QelBaseLoginManager {
 public:
  /// Results, and "sdkcode" of failures, beside those of QelErrorCode.
  enum Code : int {
    kLoginFailed = -701,
    kRefused = -703,
    kNetworkError = -704,
    kNoTickets = -706,
    kWrongState = -707,
    kQuickLoginCancelled = -708,
    kNoB2 = -801,
  };
  /// Of getUserLoginState(): signed in, but the A2 ticket has expired.
  static constexpr auto kExpired = static_cast<QelLoginState>(4);

  /// `appid` is the app's number at the long-connection service.
  static std::shared_ptr<QelAuthexManagerImpl> make(std::shared_ptr<QelUniversalSDK> sdkInstance,
                                                    int32_t appid);
  QelAuthexManagerImpl(std::shared_ptr<QelUniversalSDK> sdkInstance, int32_t appid);
  ~QelAuthexManagerImpl() override;

  static std::shared_ptr<AuthexSdk_v2> getAuthexSdk();

  // ---- Logging in.
  /// With kLoginFailed and -602 the delegate hears of the failure too.
  int loginWithInfo(const QelLoginDictionary& info,
                    std::shared_ptr<QelLoginResultDelegate> delegate) override;
  int submitVerifyCode(const QString& code);
  void refreshVerifyCode();
  /// -101 for an unknown name, kWrongState while a login runs. Renews expired tickets.
  int autoLoginWithAccount(const QString& account) override;
  void resetLogin() override;

  // ---- Accounts and tickets.
  QVariant getLoginInfo(QelLoginInfoType type) const override;
  QelLoginState getUserLoginState(const QString& account) const override;
  void clearLoginInfo(const QString& account) override;
  /// 0 for the usual tickets. Unless it answers 0, no notification tells the end.
  int refreshAuthexSig(uint32_t sigBitmap);
  bool isSigValid(uint32_t sigType, const QString& account) const;
  QVariantMap getAllUserLoginInfo(uint32_t sigBitmap) const;
  QString lastLoginUser() const;
  void setFaceImgType(uint16_t type);
  bool addSKeyDomain(const QString& domain);
  QList<std::shared_ptr<NewQelMemSig>> getSKeyByDomain(const QString& domain) const;

  // ---- Quick login for another app. The block is called on the main queue.
  using QuickLoginBlock = std::function<void(const platform::Url&)>;
  bool canQuickLogin() const;
  int quickLogin(QuickLoginBlock block, uint32_t dstAppid, uint32_t dstSubAppid,
                 const QString& dstSourceApplication, const QString& dstScheme, double timeout,
                 const QString& timeoutScheme);

  // ---- Quick login through another app. The first two on the main thread.
  bool canQuickLoginWithScheme(const QString& scheme) const;
  bool quickLoginWithScheme(const QString& scheme, int32_t useApp);
  /// With the URL by which that app has returned, as text or platform::Url, under QuickLoginUrl.
  int quickLoginWithAPP(const QelLoginDictionary& info,
                        std::shared_ptr<QelLoginResultDelegate> delegate);
  QVariantMap getQuickLoginAdUrl(const QString& account, const QString& bundleId) const;

 private:
  enum class Step { NoAction = 0, AuthexLogin = 1, B2Login = 2, RefreshSig = 3, QuickLogin = 5 };
  struct Account {
    QString uid;
    bool isOnline = false;
    /// Its A2 has expired and is being renewed. It is withheld meanwhile, so that requests wait
    /// instead of making the server demand a new login.
    bool awaitsA2 = false;
  };
  class Attempt;

  void handleResult(const std::function<void()>& step) override;
  /// Runs the step on the queue and waits for its result.
  int perform(const std::function<int()>& step) const;
  std::shared_ptr<QelAuthexManager> coreManager() const;
  Account account() const;
  void setAccount(Account account);

  // On the queue, in the order of a login.
  void beginAttempt(Step step);
  int beginLogin(Step step, const QelLoginDictionary& info,
                 std::shared_ptr<QelLoginResultDelegate> delegate);
  int requestTickets(const QString& account, const QVariant& password, int loginFlag,
                     uint32_t usualBitmap);
  int startPasswordLogin();
  int startQuickLogin(const QVariant& answerUrl);
  void showPicture(const QByteArray& picture, const QString& wording);
  /// The login SDK waits for an answer that never comes.
  void cannotGoOn();
  void ticketsArrived(qsizetype count, uint32_t uin);
  void ticketsRefused(int result, const AuthexErrInfo& error);
  void requestB2();
  void b2Arrived(const QByteArray& b2, const QByteArray& b2Key);
  void fail(int sdkCode, int bizCode = 0, const QString& bizText = "");
  void fail(const QelErrorInfos& error);
  void countB2Failure();
  int resume(const QString& account);
  int renew(uint32_t sigBitmap);
  void renewalFailed(int result);
  void endRenewal();
  void renewLater();
  void reset();

  const int32_t appid_;
  const std::shared_ptr<AuthexSdk_v2> authex_;
  const uint32_t serviceAppid_;
  const AuthexAccounts accounts_;
  const std::shared_ptr<AuthexLoginReporter> reporter_;
  const platform::Queue queue_{"QelAuthexManagerImpl"};

  /// Written on the queue, read anywhere.
  mutable std::mutex accountMutex_;
  Account account_;

  // On the queue only.
  Step step_ = Step::NoAction;
  std::shared_ptr<Attempt> attempt_;
  QelLoginDictionary loginInfo_;
  std::shared_ptr<QelLoginResultDelegate> loginDelegate_;
  int64_t b2RequestSeq_ = -1;
  int failTimes_ = 0;
  uint64_t renewalFailures_ = 0;
  double renewalPause_ = 0;  // s
  std::shared_ptr<AuthexHandOver> handOver_;
};
