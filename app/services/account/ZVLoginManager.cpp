#include "app/services/account/ZVLoginManager.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/LastLogin.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/ZelvarContext.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/CookieJar.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/view/Image.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarUser.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/link/facade/login/QelAuthexUserInfo.h"

using namespace account;
using platform::logDebug;
using platform::logError;
using platform::logInfo;
using platform::logWarning;
using platform::NotificationCenter;
using platform::Queue;

namespace {

using Key = QelLoginInfoType;

const QString kQuickLoginScheme = QStringLiteral("zelvarquicklogin");
constexpr uint16_t kFaceImageType = 3;
constexpr int kWrongPassword = -703;
constexpr double kSecondsBetweenRenewals = 86'400;
constexpr double kForgetSeconds = 2;

NewQelSdkHelper& link() {
  return *NewQelSdkHelper::sharedInstance();
}

/// Here it is over at once. The server is told as soon as it can be reached; nobody waits for that.
void endLinkLogin() {
  link().logout();
  link().resetLogin();
}

ZVUserManager& users() {
  return *ZVUserManager::sharedInstance();
}

ZVLoginType loginTypeOf(const QVariant& number) {
  const int64_t value = number.toLongLong();
  return value == 1 || value == 2 ? static_cast<ZVLoginType>(value) : ZVLoginType::none;
}

QString failureText(int sdkCode, const QString& description) {
  if (sdkCode == kWrongPassword) return "帐号或密码错误，请重新输入";
  if (sdkCode == -704) return "登录超时，请重新登录";
  // The service may put "code|words for the user" into it.
  const QString words = description.section('|', -1);
  if (!words.isEmpty()) return words;
  const QString known = ZelvarErrorMessage::errorMessgeForCode(platform::integerValue(description));
  return known.isNull() ? "网络繁忙，请稍后再试" : known;
}

}  // namespace

/// Hears the link's results of one attempt.
class ZVLoginManager::Attempt final : public NewQelLoginDelegate {
 public:
  explicit Attempt(ZVLoginManager& manager)
      : succeeded_(manager.ofThisAttempt(
            [&manager](const auto& info) { manager.userLoginSucceed(info, false); })),
        failed_(manager.ofThisAttempt(
            [&manager](const auto& error, const auto& info) { manager.loginFailed(error, info); })),
        challenged_(manager.ofThisAttempt(
            [&manager](const auto& picture) { manager.needVerifyCode(picture); })) {}

  void loginSucceed(QelLoginType, const QelLoginDictionary& resInfo) override {
    if (!std::exchange(hasResult_, true)) succeeded_(resInfo);
  }
  void loginFailed(const QelErrorDictionary& error, const QelLoginDictionary& reqInfo) override {
    if (!std::exchange(hasResult_, true)) failed_(error, reqInfo);
  }
  void needVerifyCode(const QByteArray& picture, const QString&) override { challenged_(picture); }

 private:
  const std::function<void(const QelLoginDictionary&)> succeeded_;
  const std::function<void(const QelErrorDictionary&, const QelLoginDictionary&)> failed_;
  const std::function<void(const QByteArray&)> challenged_;
  bool hasResult_ = false;
};

const std::shared_ptr<ZVLoginManager>& ZVLoginManager::sharedInstance() {
  return base::shared<ZVLoginManager>();
}

ZVLoginManager::ZVLoginManager() {
  observer_.observe("ExchangeSigSuccess", [this](const auto&) {
    logDebug(kModuleAccount, "exchangeSigSuccess");
    queued([this] { exchangeSigEnded(true); });
  });
  observer_.observe("ExchangeSigFailed", [this](const auto&) {
    logDebug(kModuleAccount, "exchangeSigFailed");
    queued([this] { exchangeSigEnded(false); });
  });
  observer_.observe("QelNeedRelogin", [this](const platform::Notification& note) {
    const QString summary = note.value("kQelNeedReloginErrorSummary").toString();
    logInfo(kModuleAccount, "QEL needRelogin：" + summary);
    queued([this, summary] { needRelogin(summary); });
  });
  observer_.observe(kZVUserInfoRefreshNotification,
                    [this](const auto&) { queued([this] { finishIfRecordArrived(); }); });
  const auto askAgain = [this] {
    queued([this] {
      if (login_.awaitsRecord) users().refreshUserInfoWithCompletion();
    });
  };
  observer_.observe(platform::kNetworkFactsChanged, [askAgain](const auto&) {
    if (platform::NetworkFacts::current().status != platform::NetworkFacts::none) askAgain();
  });
  // The service may have been away while the network was there.
  observer_.observe("QelConnectionStatus", [askAgain](const platform::Notification& note) {
    if (note.value("kQelStatus") == kQelConnected) askAgain();
  });
}

void ZVLoginManager::queued(platform::Block step) {
  queue_.async([weak = weak_from_this(), step = std::move(step)] {
    if (const auto self = weak.lock()) step();
  });
}

void ZVLoginManager::setDelegate(std::weak_ptr<ZVLoginManagerDelegate> delegate) {
  queued([this, delegate = std::move(delegate)] { delegate_ = delegate; });
}

// ---- Attempts.

void ZVLoginManager::beginAttempt(LoginCallback callback) {
  endAttempt();
  state_ = ZVLoginState::loggingIn;
  login_.callback = std::move(callback);
  // Nothing that the user before has left may go out, or be shown, as the next one's.
  ZelvarContext::sharedInstance()->close();
  base::shared<ZelvarSDK>()->reset();
  platform::CookieJar::replaceShared();
}

void ZVLoginManager::endAttempt() {
  ++attempt_;
  hasSession_ = false;
  state_ = ZVLoginState::loggedOut;
  exchangeSigEnded(false);
  const LoginCallback callback = std::exchange(login_, {}).callback;
  if (callback) callback(false, {}, {});
}

// ---- Signing in.

void ZVLoginManager::loginWithAccount(const QString& account, const QString& password) {
  logInfo(kModuleAccount, "loginAuthexWithAccount: " + account);
  queued([this, account, password] {
    if (state_ != ZVLoginState::loggedOut) {
      return logWarning(kModuleAccount,
                        QStringLiteral("loginWithAccount state error, current state = %1")
                            .arg(static_cast<int>(state_)));
    }
    if (account.isNull() || password.isNull()) return;
    startLogin(ZVLoginType::kx, {}, [&](NewQelSdkHelper& link, auto attempt) {
      return link.loginWithInfo({{loginKey(Key::Account), account},
                                 {loginKey(Key::Password), password},
                                 {loginKey(Key::IsPasswordMD5), false},
                                 {loginKey(Key::ForceVerifyPwd), true}},
                                attempt);
    });
  });
}

void ZVLoginManager::loginWithGabbloCode(const QString& code, LoginCallback completion) {
  logInfo(kModuleAccount, "loginWithGabblo");
  queued([this, code, completion = std::move(completion)] {
    if (code.isNull()) return completion ? completion(false, {}, {}) : void();
    startLogin(ZVLoginType::gabblo, completion, [&](NewQelSdkHelper& link, auto attempt) {
      return link.loginWithInfo({{loginKey(Key::OAuthCode), code}}, attempt);
    });
  });
}

void ZVLoginManager::loginWithKXUrl(const platform::Url& url, LoginCallback completion) {
  logInfo(kModuleAccount, "loginWithKX");
  queued([this, url, completion = std::move(completion)] {
    if (url.text().isEmpty()) return completion ? completion(false, {}, {}) : void();
    startLogin(ZVLoginType::kx, completion, [&](NewQelSdkHelper& link, auto attempt) {
      return link.quickLoginWithAPP(url, attempt);
    });
  });
}

void ZVLoginManager::startLogin(ZVLoginType type, LoginCallback callback, const Start& start) {
  if (state_ != ZVLoginState::loggedOut) return callback ? callback(true, {}, {}) : void();
  beginAttempt(std::move(callback));
  link().setLoginAccType(static_cast<QelLoginType>(type));
  link().setFaceImgType(kFaceImageType);
  const auto attempt = std::make_shared<Attempt>(*this);
  const int refusal = start(link(), attempt);
  if (refusal == 0) return;
  // Behind the link's own report of it, where there is one.
  Queue::main().async([attempt, refusal] { attempt->loginFailed({{"sdkcode", refusal}}, {}); });
}

/// Changing the link's login type ends its login, so only while there is none.
bool ZVLoginManager::selectKXLogin() {
  if (state_ == ZVLoginState::loggedOut) link().setLoginAccType(QelLoginType::Authex);
  return link().loginType() == QelLoginType::Authex;
}

bool ZVLoginManager::canKXLogin() {
  return onQueue([this] { return selectKXLogin(); }) &&
         link().canQuickLoginWithAPP(kQuickLoginScheme);
}

bool ZVLoginManager::kxLogin() {
  return onQueue([this] { return selectKXLogin(); }) && link().quickLogin(kQuickLoginScheme);
}

QString ZVLoginManager::lastAuthexUser() {
  return onQueue([this] { return selectKXLogin() ? link().lastAuthexUser() : QString(); });
}

void ZVLoginManager::autoLogin(std::function<void(bool)> callback) {
  queued([this, callback = std::move(callback)] {
    beginAttempt({});
    const QString obstacle = resumeLastLogin();
    Queue::main().async([callback, resumed = obstacle.isNull()] { callback(resumed); });
    if (!obstacle.isNull()) {
      link().resetLogin();
      endAttempt();
      return logDebug(kModuleAccount, "[Exit]autoLogin, error = " + obstacle);
    }
    QelLoginDictionary info;
    for (const Key key : {Key::LoginType, Key::Uid}) {
      info.insert(loginKey(key), link().getLoginResInfoKey(key));
    }
    if (lastestLoginType() == ZVLoginType::kx) {
      info.insert(loginKey(Key::UserInfo), link().getLoginResInfoKey(Key::UserInfo));
    }
    userLoginSucceed(info, true);
  });
}

QString ZVLoginManager::resumeLastLogin() {
  const QString uid = lastestUid();
  const ZVLoginType type = lastestLoginType();
  if (uid.isEmpty()) return "最后一次成功登录uid为空";
  if (type == ZVLoginType::none) return "最后一次成功登录类型未知";
  link().setLoginAccType(static_cast<QelLoginType>(type));
  if (!LastLogin::shared().mayBeResumed()) return "最后一次成功独立密码验证为通过";
  if (!link().isUserLogin(uid)) return "Qel登录态失效";
  link().setCurUid(uid);
  if (loginTypeOf(link().getLoginResInfoKey(Key::LoginType)) == ZVLoginType::none) {
    return "读取QelLoginType失败";
  }
  return {};
}

// ---- From the link's success to a signed-in user.

void ZVLoginManager::userLoginSucceed(const QelLoginDictionary& info, bool isAutoLogin) {
  login_.info = info;
  login_.isAutoLogin = isAutoLogin;
  login_.uid = info.value(loginKey(Key::Uid)).toString();
  login_.type = loginTypeOf(info.value(loginKey(Key::LoginType)));
  // Until this login has finished, a restart must not resume it.
  if (!isAutoLogin) users().setUser(login_.uid, false);
  LastLogin::shared().set(login_.uid, static_cast<int>(login_.type));
  ZelvarContext::sharedInstance()->open();

  // An account that is resumed has passed its separate password, if it has one.
  if (users().loadCachedUserIfExists(login_.uid) && isAutoLogin) notifyLoginSuccess();
  logInfo(kModuleAccount, "refreshUserInfo");
  users().refreshUserInfoWithCompletion(
      ofThisAttempt([this](const Error& error) { userInfoRefreshed(error); }));
}

void ZVLoginManager::userInfoRefreshed(const Error& error) {
  const bool isEarly = state_ == ZVLoginState::loggedIn;
  if (error) {
    logError(kModuleAccount, "fetchUserInfo failed " + describe(error));
    if (!isEarly) return failLogin(error, login_.info);
    login_.awaitsRecord = true;
    return finishIfRecordArrived();
  }
  const bool isOpen = users().user()->isPwdOpen();
  if (isOpen && !users().separatePwdOpened()) {
    logInfo(kModuleAccount, "独立密码状态变化,需要验证独立密码");
    users().setUser(login_.uid, false);
    if (isEarly) return logoutWithTips("需要验证独立密码");
  }
  users().setSeparatePwdOpened(isOpen);
  // Also after a resumed login, which starts from this record when there is no network.
  addLoginHistory(users().user());
  const bool hasPassed = login_.isAutoLogin && users().isUserCheckedPassword(login_.uid);
  isOpen && !hasPassed ? verifySeparatePassword() : finishLogin();
}

void ZVLoginManager::finishIfRecordArrived() {
  if (!users().userInfoHasBeenUpdated()) return;
  if (std::exchange(login_.awaitsRecord, false)) userInfoRefreshed({});
}

void ZVLoginManager::verifySeparatePassword() {
  logInfo(kModuleAccount, QStringLiteral("VerifySpPwd(%1,0)").arg(login_.isAutoLogin));
  const auto delegate = delegate_.lock();
  if (!delegate) return failLogin(cloudErrorWithCodeDesc(-1, "需要验证独立密码"), login_.info);
  const auto finish = ofThisAttempt([this] {
    if (state_ == ZVLoginState::loggingIn) finishLogin();
  });
  Queue::main().async([delegate, finish] { delegate->doSeparatePwdVerification(finish); });
}

void ZVLoginManager::finishLogin() {
  LastLogin::shared().allowResuming();
  if (const auto user = QelAuthexUserInfo::from(login_.info.value(loginKey(Key::UserInfo)))) {
    users().updateUserInfoWithQelInfo(*user);
    addLoginHistory(users().user());
  }
  if (state_ != ZVLoginState::loggedIn) notifyLoginSuccess();
  keepTicketsFresh();
  if (login_.type == ZVLoginType::gabblo) refreshGabbloUserInfo();
}

/// A window that is never left does not become active again, which renews them, too.
void ZVLoginManager::keepTicketsFresh() {
  refreshLoginTicketWithCompletionHandler({});
  queue_.after(kSecondsBetweenRenewals, ofThisAttempt([this] { keepTicketsFresh(); }));
}

void ZVLoginManager::notifyLoginSuccess() {
  state_ = ZVLoginState::loggedIn;
  hasSession_ = true;
  logInfo(kModuleAccount, "notifyLoginSuccess");
  NotificationCenter::shared()->postLater(kLoginSuccessedNotification, {}, login_.info);
  if (const auto callback = std::exchange(login_.callback, {})) callback(true, {}, login_.info);
}

// ---- Failures and challenges.

void ZVLoginManager::loginFailed(const QelErrorDictionary& errorInfo,
                                 const QelLoginDictionary& reqInfo) {
  logError(kModuleAccount,
           "loginFailed:" + platform::describe(errorInfo) + ", " + redactedText(reqInfo));
  const int code = errorInfo.value("sdkcode", -1).toInt();
  failLogin(cloudErrorWithCodeDesc(code, failureText(code, errorInfo.value("bizdesc").toString())),
            reqInfo);
}

void ZVLoginManager::failLogin(const Error& error, const QelLoginDictionary& info) {
  logError(kModuleAccount, "userlogin failed " + describe(error) + ", " + redactedText(info));
  const QelLoginDictionary told = info;
  const LoginCallback callback = std::exchange(login_.callback, {});
  link().resetLogin();
  endAttempt();
  NotificationCenter::shared()->postLater(kLoginFailedNotification, {},
                                          QVariantMap{{kZVErrorKey, QVariant::fromValue(error)}});
  if (callback) callback(false, error, told);
}

bool ZVLoginManager::isWrongPassword(const platform::Notification& failure) {
  return failure.value(kZVErrorKey).value<Error>().code == kWrongPassword;
}

void ZVLoginManager::needRelogin(const QString& summary) {
  if (state_ == ZVLoginState::loggedIn || !inLoginScene_) return logoutWithTips(summary);
  // The page waits for an end of its login.
  if (state_ == ZVLoginState::loggingIn)
    failLogin(cloudErrorWithCodeDesc(-1, summary.isEmpty() ? "登录失败" : summary), login_.info);
}

void ZVLoginManager::needVerifyCode(const QByteArray& picture) {
  const auto stands = [this, number = attempt_] {
    return onQueue([&] { return attempt_ == number; });
  };
  Queue::main().async([self = shared_from_this(), stands, picture,
                       callback = std::exchange(login_.pictureCallback, {})] {
    if (!stands()) return;  // cancelled meanwhile: no code would be taken
    // One that does not decode is posted all the same: the page can ask for another.
    const ui::Image image = ui::Image::decoded(picture);
    NotificationCenter::shared()->post(
        kLoginNeedVerficationNotification, {},
        QVariantMap{{kZVVerificationCodeKey, QVariant::fromValue(image)}});
    if (callback) callback(image);
  });
}

void ZVLoginManager::fetchVerificationCodeWithCompletion(PictureCallback completion) {
  askForPicture(std::move(completion), [this] { link().refreshVerifyCode(); });
}

void ZVLoginManager::submitVerificationCode(const QString& code, PictureCallback completion) {
  askForPicture(std::move(completion), [this, code] { link().submitVerifyCode(code); });
}

void ZVLoginManager::askForPicture(PictureCallback completion, std::function<void()> request) {
  queued([this, completion = std::move(completion), request = std::move(request)] {
    if (state_ == ZVLoginState::loggedOut) {
      return failLogin(cloudErrorWithCodeDesc(-1, "登录已中断，请重新登录"), {});
    }
    login_.pictureCallback = completion;
    request();
  });
}

// ---- Signing out.

void ZVLoginManager::cancelLogin() {
  queued([this] {
    if (state_ == ZVLoginState::loggedIn) return logout({});
    link().resetLogin();
    endAttempt();
  });
}

void ZVLoginManager::logoutWithTips(const QString& tips) {
  if (logoutAlertLock_.exchange(true)) return;
  queued([this, tips, asksFirst = !tips.isNull() && !inLoginScene_] {
    if (asksFirst) return confirmLogout(tips);
    logout(tips);
    logoutAlertLock_ = false;
  });
}

void ZVLoginManager::confirmLogout(const QString& tips) {
  // The login is over at once; the screens stay until the user has read why.
  ++attempt_;
  hasSession_ = false;
  login_.awaitsRecord = false;
  endLinkLogin();
  const auto signOut = ofThisAttempt([this, tips] { logout(tips); });
  Queue::main().async([weak = weak_from_this(), tips, signOut] {
    const auto alert = ui::Alert::make("请重新登陆", tips);
    alert->addCancel("确定");
    alert->setGone([weak, signOut](int) {
      signOut();
      const auto self = weak.lock();
      if (self) self->queued([manager = self.get()] { manager->logoutAlertLock_ = false; });
    });
    alert->show();
  });
}

void ZVLoginManager::logout(const QString& tips) {
  const QString account = login_.uid;
  const bool wasLoggedIn = state_ == ZVLoginState::loggedIn;
  logDebug(kModuleAccount, "[Enter]logoutAccount account = " + account + " error = " + tips);
  state_ = ZVLoginState::loggingOut;
  hasSession_ = false;
  endLinkLogin();
  if (wasLoggedIn) link().clearUserLoginData(account);
  // A resumed login that is ended half-way must not come back with the next start either.
  if (!account.isEmpty()) LastLogin::shared().forbidResuming();
  endAttempt();

  QVariantMap userInfo;
  if (!account.isNull()) userInfo.insert(kZVUserIDKey, account);
  if (!tips.isNull()) userInfo.insert(kLogoutDescKey, tips);
  NotificationCenter::shared()->postLater(kLogoutFinishedNotification, {}, userInfo);
  // By then nobody works for the user any more. A login that has begun meanwhile has done it.
  queue_.after(kForgetSeconds, [weak = weak_from_this()] {
    const auto self = weak.lock();
    if (self && self->state_ == ZVLoginState::loggedOut) base::shared<ZelvarSDK>()->reset();
  });
}

// ---- State.

ZVLoginState ZVLoginManager::loginState() const {
  return onQueue([this] { return state_; });
}

ZVLoginType ZVLoginManager::loginType() const {
  return onQueue(
      [this] { return state_ == ZVLoginState::loggedIn ? login_.type : ZVLoginType::none; });
}

bool ZVLoginManager::isAutoLogin() const {
  return onQueue([this] { return login_.isAutoLogin; });
}

QString ZVLoginManager::uid() const {
  return onQueue([this] { return state_ == ZVLoginState::loggedIn ? login_.uid : QString(); });
}

QString ZVLoginManager::lastestUid() {
  return LastLogin::shared().uid();
}

ZVLoginType ZVLoginManager::lastestLoginType() {
  return loginTypeOf(qlonglong{LastLogin::shared().type()});
}
