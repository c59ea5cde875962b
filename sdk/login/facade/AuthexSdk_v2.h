#pragma once

#include <QStringList>
#include <QVariant>
#include <functional>
#include <memory>
#include <optional>

#include "sdk/login/engine/AuthexAlert.h"
#include "sdk/login/facade/AuthexCallbackProtocol_v2.h"
#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/log/AuthexLogProtocol_v2.h"
#include "sdk/login/store/tickets/SigType.h"

class AuthexPlatformInfo;
class AuthexSdk;

/// The entry point of the login SDK. Any thread. Requests wait for their turn on the login queue
/// and answer an AuthexResult; with 0 the outcome reaches the delegate later, on the main queue.
/// Questions about stored tickets never wait for that queue. Accounts are numbers or names; blanks
/// around them do not count.
///
/// Give the SDK its servers first: base::shared<LoginDeployment>()->set(...).
class AuthexSdk_v2 : public std::enable_shared_from_this<AuthexSdk_v2> {
 public:
  /// None: the session's delegate so far, else the one of setLoginDelegate().
  using Delegate = std::shared_ptr<AuthexCallbackProtocol_v2>;
  using Appids = QList<uint32_t>;
  /// None: the default session, whose tag is 0 and which runs one login at a time. A pointer: a new
  /// session, whose tag is written there.
  using NewTag = std::optional<int64_t*>;

  /// What an answer of the app that was asked for a quick login comes to.
  struct QuickLoginResult {
    enum Action { loggedIn = 1, cancelled = 2 };
    /// 0, the other app's error, or 17.
    int code = 0;
    int action = 0;
    uint64_t uin = 0;
  };

  /// `appVersion` is four dotted numbers. The log's sink is held weakly.
  static std::shared_ptr<AuthexSdk_v2> initWithBasicInfo_v2(
      const QString& appVersion, const std::shared_ptr<AuthexLogProtocol_v2>& logDelegate = {});
  ~AuthexSdk_v2();

  // Starting a login. At most ten other appids count.

  /// The password is a QString with AuthexLoginFlag::text, else a QByteArray, or invalid.
  int getUserSigAndBasicInfoByLogin_v2(const QString& account, uint32_t appid, uint32_t sigBitmap,
                                       const Appids& otherAppids, const QVariant& password,
                                       int loginFlag, const Delegate& delegate, NewTag tag = {});
  /// New tickets for stored ones. `byAppid` 0: those of `forAppid`, else the best there are.
  int getUserSigAndBasicInfoByExchage_v2(const QString& account, uint32_t byAppid,
                                         uint32_t forAppid, uint32_t sigBitmap,
                                         const Appids& otherAppids, const Delegate& delegate,
                                         NewTag tag = {});
  int getUserSigAndBasicInfoByNQF_v2(const MemSig& tgt, const MemSig& d2, const QString& account,
                                     uint32_t appid, uint32_t sigBitmap, const Appids& otherAppids,
                                     const Delegate& delegate, NewTag tag = {});
  /// With what getJumpLoginBuff_v2() has given in another app of this phone.
  int getUserSigAndBasicInfoByJump_v2(const QByteArray& buffer, const QString& account,
                                      uint32_t appid, uint32_t sigBitmap, const Appids& otherAppids,
                                      const Delegate& delegate);
  int getOpenSig_v2(const QString& account, uint32_t byAppid, uint32_t openAppid,
                    uint32_t sigBitmap, const Delegate& delegate, NewTag tag = {});
  /// In the default session, for the appids and tickets of its request before.
  int loginWithPasswd_v2(const QString& account, const QVariant& password, int loginFlag,
                         const Delegate& delegate);
  /// A login without a password: first this, then the code, then the last one here.
  int checkSmsVerifyLoginAccount_v2(const QString& phone, uint32_t appid, const Delegate& delegate,
                                    NewTag tag = {});
  /// Goes on in the session that has checked the code, if one has; also follows a registration.
  int getUserSigAndBasicInfoBySmsVerifyLoginReg_v2(const QString& phone, uint32_t appid,
                                                   uint32_t sigBitmap, const Appids& otherAppids,
                                                   const Delegate& delegate, NewTag tag = {});

  // Going on with a login that has asked for something.

  int refreshPictureData_v2(const Delegate& delegate, int64_t tag = 0);
  int checkPictureAndLogin_v2(const QString& code, const Delegate& delegate, int64_t tag = 0);
  int checkWebVerifyAndLogin_v2(const QByteArray& ticket, const Delegate& delegate,
                                int64_t tag = 0);
  int refreshSmsCode_v2(uint32_t smsAppid, uint8_t mobileType, const Delegate& delegate,
                        int64_t tag = 0);
  int checkSmsCodeAndLogin_v2(const QString& code, uint8_t verifyType, const Delegate& delegate,
                              int64_t tag = 0);
  int refreshSmsVerifyLoginCode_v2(const Delegate& delegate, int64_t tag = 0);
  int checkSmsVerifyLoginCode_v2(const QString& code, const Delegate& delegate, int64_t tag = 0);

  /// Ends a running login without a report. False when no session has the tag.
  bool resetLoginProcess_v2(int64_t tag = 0);
  /// The same without waiting. Later requests still find it done.
  void postResetLoginProcess_v2(int64_t tag = 0);

  // Quick login, in the app that wants one. On the main thread.

  bool canQuickLogin_v2(const QString& ownScheme);
  /// Opens the other app: 1 the messenger, 2 the chat app, 3 the social-space app.
  bool quickLogin_v2(uint32_t appid, uint32_t subAppid, const QString& ownScheme, int useApp = 1);
  /// Stores the account's password ticket; log in with it afterwards. An answer that we have not
  /// asked for is refused with 17 unless the user has agreed to it.
  QuickLoginResult quickLoginResult_v2(const platform::Url& answer, bool userAgreed = false);

  // Quick login, in the app that has the account. `tag` may be null.

  int quickLoginStart_v2(const platform::Url& request, const QString& account,
                         const QString& sourceApplication, const Delegate& delegate, int64_t* tag);
  /// Unasked. Needs the key pair that the deployment gives to both apps.
  int quickLoginActiveStart_v2(const QString& account, uint32_t selfAppid, uint32_t selfSubAppid,
                               uint32_t dstAppid, uint32_t dstSubAppid,
                               const QString& dstSourceApplication, const QString& dstScheme,
                               const Delegate& delegate, int64_t* tag);
  int quickLoginCancelled_v2(const platform::Url& request, const Delegate& delegate, int64_t* tag);

  std::optional<QList<AuthexUserInfo>> readUserListFromPasteboard_v2();
  /// 0, or a negative code.
  int deleteUserFromPasteboard_v2(const QString& account);
  /// Fills number and nickname from the microblog's buffer. 0, its own error, or -1.
  static int getQuickLoginBuffInfo_Blurco_v2(const QString& base64, AuthexUserInfo& info);
  /// "IconUrl", "AdImgUrl" and "ProfileUrl" of an app.
  static QVariantMap getQuickLoginAdUrl(const QString& account, const QString& bundleId);

  // What is stored.

  bool isNeedLoginWithPasswd_v2(const QString& account, uint32_t appid) const;
  bool hasPasswordSig_v2(const QString& account) const;
  bool checkLocalSigValid_v2(const QString& account, uint32_t appid, uint32_t sigType) const;
  bool checkLocalSKeyValid(const MemSig& sKey) const;
  /// In a fixed order, "TGT" last; the list ends before the first ticket that is missing. With
  /// `maxAge`, in seconds, it is empty once the appid's tickets are that old or have expired; with
  /// 0 only the latter counts.
  QList<MemSig> getMemUserSig_v2(const QString& account, uint32_t appid, uint32_t sigBitmap,
                                 const Appids& otherAppids = {},
                                 std::optional<uint32_t> maxAge = {}) const;
  QList<MemSig> getMemOpenSig_v2(const QString& account, const Appids& appids) const;
  /// "SUPER_SKEY" if there is one, then the keys of those domains that have one.
  QList<MemSig> getMemSKeySig_v2(const QString& account, const QStringList& domains) const;
  QList<MemSig> getMemPT4Token(const QString& account, const QStringList& domains) const;
  std::optional<AuthexUserInfo> getBasicUserInfo_v2(const QString& account) const;
  /// Null without a "TGT" for the appid.
  QByteArray getJumpLoginBuff_v2(const QString& account, uint32_t appid) const;
  QString lastLoginUser() const;
  QStringList loginUserHistory() const;
  bool IsUserSetPasswd(const QString& account) const;
  void SetUserHasPasswd(const QString& account);
  void SetUserPasswdTest(const QString& account, uint32_t flag);

  void clearPasswordSig_v2(const QString& account);
  /// `key` is "SKEY" or "PT4TOKEN". These tell whether the change is on the disk.
  bool clearSig(const QString& account, uint32_t appid, const QString& key);
  bool clearPSkeySig(const QString& account, uint32_t appid);
  bool clearPT4Token(const QString& account, uint32_t appid);
  /// Forgets the account's tickets; the second also its remembered password.
  bool switchUser_v2(const QString& account);
  bool clearUserLoginData_v2(const QString& account);
  /// Forgets the account's tickets for one appid only.
  bool clearUserLoginData(const QString& account, uint32_t appid);

  QByteArray guid() const;
  QString guidString() const;
  QByteArray ksid() const;
  void clearKsid();
  uint32_t serverTime() const;
  static bool isNameAccount(const QString& account);
  /// Of the server's latest reply. Action type 1: the user has something to correct.
  uint8_t serverReplyErrorCode() const;
  int serverReplyErrorActionType() const;
  /// Failures since the last success.
  uint32_t dwFailedCount() const;

  // Settings.

  void setLoginDelegate(const Delegate& delegate);
  void setLoginDelegate(const Delegate& delegate, int64_t tag);
  /// For all later logins; 1 at first.
  void setLoginSubAppid(uint32_t subAppid);
  void setAuthexTimeout(uint16_t seconds);
  void setLogLevel(int level);
  void setLanguage(int language);
  /// These two hold for the next login that starts.
  void setFaceImgType(uint16_t type);
  void setClientPicInfo(uint16_t picType, uint8_t capType, uint8_t picRetType);
  void setCanWebVerify(uint8_t can);
  void setExtensionShareGroupId(const QString& group);
  /// Sends all logins to a test server, and posts kAuthexShowAlert to say so.
  void setRemortServer(const QString& host, uint16_t port);

  /// Later logins ask for the web keys of these domains; at most 20.
  bool addSKeyDomain(const QString& domain);
  /// With `checkExpired`, only for keys that the account lacks or that have expired.
  bool addDomain(const QString& account, const QStringList& domains, bool getPskey,
                 bool getPt4token, bool checkExpired);
  void clearSKeyDomainList();
  void clearPT4TokenDomainList();

 private:
  AuthexSdk_v2();

  const std::shared_ptr<AuthexPlatformInfo> platform_;
  std::shared_ptr<AuthexSdk> core_;  // on the login queue
};
