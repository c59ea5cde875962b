#include "sdk/link/facade/login/QelAuthexManagerImpl.h"

#include "platform/foundation/NotificationCenter.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/link/facade/login/AuthexHandOver.h"
#include "sdk/link/facade/login/AuthexLoginReporter.h"
#include "sdk/link/facade/login/AuthexSDKWrapper.h"
#include "sdk/link/login/QelTicketLoginManager.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/store/tickets/SigType.h"

namespace {

using Key = QelLoginInfoType;

constexpr uint32_t kQuickLoginTickets =
    SigType::stWeb | SigType::tgt | SigType::st | SigType::sKey | SigType::sig64 | SigType::vKey;
constexpr uint32_t kUsualTickets = kQuickLoginTickets | SigType::domainKeys;
constexpr int kB2FailuresToTell = 3;
/// Between two tries to renew an expired account.
constexpr double kShortestPause = 15;  // s
constexpr double kLongestPause = 120;
constexpr const char* kTryAgain = "登录失败，请重试";

void post(const char* name, const platform::Subject& object = {}) {
  platform::NotificationCenter::shared()->postLater(name, object);
}

bool isOffline() {
  return platform::NetworkFacts::current().status == platform::NetworkFacts::none;
}

/// The account's tickets are still good: only the exchange has failed.
bool isErrorCanBeIgnored(int result) {
  return result == AuthexResult::networkError || result == AuthexResult::wrongState ||
         result == AuthexResult::noConnection;
}

/// Callers may have it in digits; the login SDK takes its bytes.
QVariant digestBytes(const QVariant& digest) {
  const bool isText = digest.typeId() == QMetaType::QString;
  return isText ? QByteArray::fromHex(digest.toString().toLatin1()) : digest;
}

int sdkCodeOf(int result) {
  constexpr int kServerRefused = 2;
  switch (result) {
    case AuthexResult::networkError:
    case AuthexResult::noConnection:
      return QelAuthexManagerImpl::kNetworkError;
    case kServerRefused:
    case AuthexResult::badCredential:
    case AuthexResult::refused:
      return QelAuthexManagerImpl::kRefused;
    default:
      return QelAuthexManagerImpl::kLoginFailed;
  }
}

}  // namespace

/// Takes the results of one login or renewal, from the login SDK on the main queue and from the
/// core on its task, to the driver's queue. They count only while it is the driver's current
/// attempt.
class QelAuthexManagerImpl::Attempt final : public AuthexCallbackProtocol_v2,
                                            public QelGetB2Callback,
                                            public std::enable_shared_from_this<Attempt> {
 public:
  explicit Attempt(QelAuthexManagerImpl& driver)
      : driver_(driver), isAlive_(driver.weak_from_this()), queue_(driver.queue_) {}

  void showPicture_v2(AuthexSdk_v2&, const QByteArray& picture, const QVariantMap& wording,
                      int64_t) override {
    ifCurrent([=, this] { driver_.showPicture(picture, wording["pic_reason"].toString()); });
  }
  void unsupportedDemand(AuthexSdk_v2&, int64_t) override {
    ifCurrent([this] { driver_.cannotGoOn(); });
  }
  void loginSuccessSig_v2(AuthexSdk_v2&, const QList<MemSig>& sigs, const AuthexUserInfo& user,
                          int64_t) override {
    ifCurrent([=, this] { driver_.ticketsArrived(sigs.size(), user.dwUserUin); });
  }
  void loginFailed_v2(AuthexSdk_v2&, int result, const AuthexErrInfo& error, int64_t) override {
    ifCurrent([=, this] { driver_.ticketsRefused(result, error); });
  }
  void didB2LoginSuccess(const std::string&, const std::string& b2,
                         const std::string& b2Key) override {
    ifCurrent([=, this] {
      driver_.b2Arrived(QByteArray::fromStdString(b2), QByteArray::fromStdString(b2Key));
    });
  }
  void didB2LoginFail(const QelErrorInfos& error) override {
    ifCurrent([=, this] { driver_.fail(error); });
  }

 private:
  void ifCurrent(std::function<void()> step) {
    queue_.async([self = shared_from_this(), step = std::move(step)] {
      const auto alive = self->isAlive_.lock();
      if (alive && self->driver_.attempt_ == self) step();
    });
  }

  QelAuthexManagerImpl& driver_;
  const std::weak_ptr<QelBaseLoginManager> isAlive_;
  const platform::Queue queue_;
};

std::shared_ptr<QelAuthexManagerImpl> QelAuthexManagerImpl::make(
    std::shared_ptr<QelUniversalSDK> sdkInstance, int32_t appid) {
  return std::make_shared<QelAuthexManagerImpl>(std::move(sdkInstance), appid);
}

QelAuthexManagerImpl::QelAuthexManagerImpl(std::shared_ptr<QelUniversalSDK> sdkInstance,
                                           int32_t appid)
    : QelBaseLoginManager(std::move(sdkInstance)),
      appid_(appid),
      authex_(getAuthexSdk()),
      serviceAppid_(AuthexSDKWrapper::sharedInstance()->serviceAppid()),
      accounts_(*AuthexSDKWrapper::sharedInstance()),
      reporter_(std::make_shared<AuthexLoginReporter>(sdkInstance_)) {
  AuthexSDKWrapper::sharedInstance()->setRecordReceiver(reporter_);
  // What a driver before this one has left running.
  authex_->postResetLoginProcess_v2();
}

QelAuthexManagerImpl::~QelAuthexManagerImpl() = default;

std::shared_ptr<AuthexSdk_v2> QelAuthexManagerImpl::getAuthexSdk() {
  return AuthexSDKWrapper::sharedInstance()->authexSDK();
}

void QelAuthexManagerImpl::handleResult(const std::function<void()>& step) {
  queue_.async(step);
}

int QelAuthexManagerImpl::perform(const std::function<int()>& step) const {
  int result = kWrongState;
  queue_.sync([&] { result = step(); });
  return result;
}

std::shared_ptr<QelAuthexManager> QelAuthexManagerImpl::coreManager() const {
  return std::dynamic_pointer_cast<QelAuthexManager>(underlying());
}

QelAuthexManagerImpl::Account QelAuthexManagerImpl::account() const {
  const std::lock_guard lock(accountMutex_);
  return account_;
}

void QelAuthexManagerImpl::setAccount(Account account) {
  const std::lock_guard lock(accountMutex_);
  account_ = std::move(account);
}

// ---- Logging in.

void QelAuthexManagerImpl::beginAttempt(Step step) {
  if (step_ != Step::NoAction) authex_->postResetLoginProcess_v2();
  if (b2RequestSeq_ > 0) sdkInstance_->cancelRequest(std::exchange(b2RequestSeq_, -1));
  step_ = step;
  attempt_ = step == Step::NoAction ? nullptr : std::make_shared<Attempt>(*this);
  reporter_->isQuickLogin = step == Step::QuickLogin;
  loginInfo_.clear();  // it holds the password
  loginDelegate_ = nullptr;
}

int QelAuthexManagerImpl::beginLogin(Step step, const QelLoginDictionary& info,
                                     std::shared_ptr<QelLoginResultDelegate> delegate) {
  beginAttempt(Step::NoAction);
  setAccount({});
  handOver_ = nullptr;
  if (const int result = QelBaseLoginManager::loginWithInfo(info, delegate); result != 0) {
    return result;
  }
  beginAttempt(step);
  loginInfo_ = info;
  loginDelegate_ = std::move(delegate);
  authex_->setLoginSubAppid(static_cast<uint32_t>(appid_));
  return 0;
}

int QelAuthexManagerImpl::loginWithInfo(const QelLoginDictionary& info,
                                        std::shared_ptr<QelLoginResultDelegate> delegate) {
  return perform([&] {
    const int result = beginLogin(Step::AuthexLogin, info, std::move(delegate));
    return result != 0 ? result : startPasswordLogin();
  });
}

int QelAuthexManagerImpl::startPasswordLogin() {
  const auto given = [this](Key key) { return loginInfo_.value(loginKey(key)); };
  const QString account = given(Key::Account).toString();
  const bool isForced = given(Key::ForceVerifyPwd).toBool();
  int flag = given(Key::IsPasswordMD5).toBool() ? AuthexLoginFlag::digest : AuthexLoginFlag::text;
  if (!isForced && authex_->hasPasswordSig_v2(account)) flag = AuthexLoginFlag::rememberedOld;
  const bool isRemembered = flag == AuthexLoginFlag::rememberedOld;
  QVariant password = isRemembered ? QVariant() : given(Key::Password);
  if (flag == AuthexLoginFlag::digest) password = digestBytes(password);

  const int result = requestTickets(account, password, flag, kUsualTickets);
  if (result == AuthexResult::sent) return 0;
  qelError()("login error:%d", result);
  const bool isBadCredential = result == AuthexResult::badCredential;
  if (isBadCredential && isRemembered) {
    qelError()("login error clear user login data");
    authex_->clearUserLoginData_v2(account);
  }
  fail(isBadCredential ? kRefused : kLoginFailed, result, kTryAgain);
  return kLoginFailed;
}

int QelAuthexManagerImpl::requestTickets(const QString& account, const QVariant& password,
                                         int loginFlag, uint32_t usualBitmap) {
  const uint32_t asked = loginInfo_.value(loginKey(Key::SigBitmap)).toUInt();
  const uint32_t bitmap = asked != 0 ? asked : usualBitmap;
  qelInfo()("start login. account:%s, force:%d, loginFlag:%d, sigBitmap:%u.",
            qUtf8Printable(account), loginInfo_.value(loginKey(Key::ForceVerifyPwd)).toBool(),
            loginFlag, bitmap);
  const auto request = [&] {
    return authex_->getUserSigAndBasicInfoByLogin_v2(account, serviceAppid_, bitmap, {}, password,
                                                     loginFlag, attempt_);
  };
  if (const int result = request(); result != AuthexResult::wrongState) return result;
  qelWarning()("login state error and reset internal state");
  authex_->resetLoginProcess_v2();
  return request();
}

void QelAuthexManagerImpl::cannotGoOn() {
  qelWarning()("the server demands what nobody can answer here, loginState:%d",
               static_cast<int>(step_));
  // Without good tickets there is nothing to go on with: only the user can answer, by a new login.
  const int result = account().awaitsA2 ? AuthexResult::refused : AuthexResult::wrongState;
  ticketsRefused(result, {.sErrorMsg = kTryAgain});
}

void QelAuthexManagerImpl::showPicture(const QByteArray& picture, const QString& wording) {
  if (step_ != Step::AuthexLogin) return cannotGoOn();
  qelInfo()("need verify code");
  if (const auto delegate = std::dynamic_pointer_cast<QelAuthexResultDelegate>(loginDelegate_)) {
    delegate->needVerifyCode(picture, wording);
  }
}

int QelAuthexManagerImpl::submitVerifyCode(const QString& code) {
  return perform([&]() -> int {
    qelVerbose()("checkVerifyCode:%s", qUtf8Printable(code));
    if (step_ != Step::AuthexLogin) {
      qelError()("checkVerifyCode qel state error");
      return kWrongState;
    }
    const int result = authex_->checkPictureAndLogin_v2(code, attempt_);
    if (result == AuthexResult::wrongState) {
      qelError()("checkVerifyCode state error, just fine");
    } else if (result != AuthexResult::sent) {
      qelError()("checkVerifyCode error:%d", result);
      fail(kLoginFailed);
    }
    return result;
  });
}

void QelAuthexManagerImpl::refreshVerifyCode() {
  queue_.sync([this] {
    if (attempt_) authex_->refreshPictureData_v2(attempt_);
  });
}

void QelAuthexManagerImpl::ticketsArrived(qsizetype count, uint32_t uin) {
  qelDebug()("loginSuccessSig_v2: loginState:%d, sigArray:%lld tickets, userInfo:%u",
             static_cast<int>(step_), count, uin);
  if (count == 0) {
    qelError()("loginSuccessSig_v2 exception: No sig retuned!");
    return step_ == Step::RefreshSig ? renewalFailed(AuthexResult::internalError)
                                     : fail(kNoTickets);
  }
  if (step_ == Step::RefreshSig) {
    qelInfo()("postExchangeSigSuccess");
    step_ = Step::NoAction;
    endRenewal();
    post("ExchangeSigSuccess");
  } else {
    const QString uid = QString::number(uin);
    setAccount({uid});
    if (const auto core = coreManager()) core->setUin(uid.toStdString());
    qelInfo()("loginSuccessSig_v2 set _curUin:%u", uin);
    requestB2();
  }
  post("QELKVODataUpdateMsgNotify", this);
}

void QelAuthexManagerImpl::ticketsRefused(int result, const AuthexErrInfo& error) {
  qelError()("loginFailed_v2: loginState:%d, result:%d, errorMsg:%s", static_cast<int>(step_),
             result, qUtf8Printable(error.sErrorMsg));
  reporter_->reportFailure(error);
  if (step_ != Step::RefreshSig) return fail(sdkCodeOf(result), result, error.sErrorMsg);
  qelInfo()("postExchangeSigFailed");
  post("ExchangeSigFailed");
  renewalFailed(result);
}

void QelAuthexManagerImpl::requestB2() {
  step_ = Step::B2Login;
  b2RequestSeq_ = sdkInstance_->sendB2LoginRequest(attempt_);
}

void QelAuthexManagerImpl::b2Arrived(const QByteArray& b2, const QByteArray& b2Key) {
  qelInfo()("didB2LoginSuccess");
  b2RequestSeq_ = -1;
  if (b2.isEmpty() || b2Key.isEmpty()) {
    qelError()("b2 is NULL");
    return fail(kNoB2);
  }
  const QString uid = account().uid;
  accounts_.storeB2(loginInfo_.value(loginKey(Key::Account), uid).toString(), uid, b2, b2Key);
  // The core's time limit may have struck just before; then its failure is on the way.
  if (!underlying()->finishLogin(true)) return accounts_.removeB2(uid);
  setAccount({uid, true});
  failTimes_ = 0;

  const auto delegate = loginDelegate_;
  step_ = Step::NoAction;
  beginAttempt(Step::NoAction);
  qelInfo()("notifyLoginSucceed uid:%s", qUtf8Printable(uid));
  post("QELKVODataUpdateMsgNotify", this);
  QelLoginDictionary result;
  for (const Key key : {Key::UserInfo, Key::Uid, Key::IsRegister, Key::LoginType}) {
    result[loginKey(key)] = getLoginInfo(key);
  }
  if (delegate) delegate->loginSucceed(QelLoginType::Authex, result);
}

void QelAuthexManagerImpl::fail(int sdkCode, int bizCode, const QString& bizText) {
  fail(QelErrorInfos{.sdkCode = sdkCode, .bizCode = bizCode, .bizMsg = bizText.toStdString()});
}

void QelAuthexManagerImpl::fail(const QelErrorInfos& error) {
  qelError()("notifyLoginFailed, loginState:%d, info:%s", static_cast<int>(step_),
             error.description().c_str());
  if (step_ == Step::B2Login) countB2Failure();
  const auto delegate = loginDelegate_;
  const QelLoginDictionary info = loginInfo_;
  reset();  // first, so that the delegate can log in anew
  QelErrorDictionary details = convertToDictionary(error);
  details["loginType"] = static_cast<int>(QelLoginType::Authex);
  if (delegate) delegate->loginFailed(details, info);
}

void QelAuthexManagerImpl::countB2Failure() {
  if (!isOffline()) ++failTimes_;
  if (failTimes_ < kB2FailuresToTell) return;
  qelInfo()("b2连续失败%d次", failTimes_);
  failTimes_ = 0;
  post("LoginFailEvent");
}

void QelAuthexManagerImpl::resetLogin() {
  queue_.sync([this] { reset(); });
}

void QelAuthexManagerImpl::reset() {
  beginAttempt(Step::NoAction);
  setAccount({});
  handOver_ = nullptr;
  listen(nullptr);  // a result of the core may be on its way
  QelBaseLoginManager::resetLogin();
}

// ---- An account that has logged in before.

int QelAuthexManagerImpl::autoLoginWithAccount(const QString& account) {
  return perform([&] { return resume(account); });
}

int QelAuthexManagerImpl::resume(const QString& name) {
  const QString uid = accounts_.getUidByAccount(name);
  if (uid.isEmpty()) {
    qelError()("输入账号为空");
    return QelErrorCode::InvalidParameter;
  }
  if (step_ != Step::NoAction && step_ != Step::RefreshSig) {
    qelWarning()("当前处于登录流程(%d)，不允许更改账号", static_cast<int>(step_));
    return kWrongState;
  }
  // The core asks here for the tickets of its account: the two must never name different ones.
  if (const QString before = account().uid; !before.isEmpty() && before != uid) reset();
  const bool needsRenewal = !accounts_.isSigValid(SigType::vKey, uid);
  setAccount({uid, true, needsRenewal && !accounts_.isSigValid(SigType::tgt, uid)});
  if (const auto core = underlying()) {
    const auto listener = listen(nullptr);
    core->login(uid.toStdString(), listener);
    core->setCallback(listener);
  }
  if (step_ == Step::NoAction && needsRenewal) {
    qelDebug()("VKEY过期需要续期, uid=%s", qUtf8Printable(uid));
    renew(0);
  }
  return 0;
}

int QelAuthexManagerImpl::refreshAuthexSig(uint32_t sigBitmap) {
  return perform([&] { return renew(sigBitmap); });
}

int QelAuthexManagerImpl::renew(uint32_t sigBitmap) {
  qelVerbose()("refreshAuthexSig");
  const QString uid = account().uid;
  if (uid.isEmpty()) {
    qelError()("调用续票,但是当前没有账号登录");
    return kWrongState;
  }
  if (step_ != Step::NoAction) {
    qelWarning()("self.loginState != LoginStateNoAction, current loginState:%d",
                 static_cast<int>(step_));
    return kWrongState;
  }
  beginAttempt(Step::RefreshSig);
  authex_->setLoginSubAppid(static_cast<uint32_t>(appid_));
  const int result = authex_->getUserSigAndBasicInfoByExchage_v2(
      uid, 0, serviceAppid_, sigBitmap != 0 ? sigBitmap : kUsualTickets, {}, attempt_);
  if (result == AuthexResult::sent) return 0;
  qelError()("getUserSigAndBasicInfoByExchage_v2 error:%d", result);
  renewalFailed(result);
  return kLoginFailed;
}

void QelAuthexManagerImpl::renewalFailed(int result) {
  if (isErrorCanBeIgnored(result)) {
    qelWarning()("loginFailed_v2 error can be ignore:%d", result);
    return endRenewal();
  }
  reset();
  qelInfo()("postReloginEvent");
  post("QelNeedRelogin");
}

void QelAuthexManagerImpl::endRenewal() {
  beginAttempt(Step::NoAction);
  const Account current = account();
  if (!current.awaitsA2) return;
  if (!accounts_.isSigValid(SigType::tgt, current.uid)) return renewLater();
  renewalPause_ = 0;
  setAccount({current.uid, current.isOnline});
  if (const auto core = coreManager()) core->ticketsSettled();
}

/// Neither the server nor the network was there; the account is as good as before.
void QelAuthexManagerImpl::renewLater() {
  // To look for a network costs nothing.
  renewalPause_ =
      isOffline() ? kShortestPause : std::clamp(2 * renewalPause_, kShortestPause, kLongestPause);
  queue_.after(renewalPause_, [weak = weak_from_this(), this, failure = ++renewalFailures_] {
    const auto self = weak.lock();
    // A later failure has its own next try.
    if (!self || failure != renewalFailures_) return;
    if (account().awaitsA2 && step_ == Step::NoAction) renew(0);
  });
}

// ---- Accounts and tickets.

QVariant QelAuthexManagerImpl::getLoginInfo(Key type) const {
  if (type == Key::LoginType) return static_cast<int>(QelLoginType::Authex);
  if (type == Key::IsRegister) return true;
  const Account current = account();
  if (type == Key::A2 && current.awaitsA2) return {};
  if (type != Key::EncryptedA2) return accounts_.value(current.uid, type);
  const auto core = coreManager();
  const std::string encrypted = core ? core->getEncryptedA2() : "";
  return encrypted.empty() ? QVariant() : QByteArray::fromStdString(encrypted);
}

QelLoginState QelAuthexManagerImpl::getUserLoginState(const QString& name) const {
  const QString uid = accounts_.getUidByAccount(name);
  if (uid.isEmpty() || authex_->isNeedLoginWithPasswd_v2(name, serviceAppid_)) {
    return QelLoginState::OffLine;
  }
  if (const Account current = account(); uid == current.uid) {
    if (!current.isOnline) return QelLoginState::OffLine;
  } else if (const auto stored = accounts_.storedState(uid); stored != QelLoginState::Online) {
    return stored;
  }
  if (!accounts_.isSigValid(SigType::tgt, uid)) return kExpired;
  const auto has = [&](Key key) { return !accounts_.value(uid, key).toByteArray().isEmpty(); };
  if (has(Key::B2) && has(Key::B2Key)) return QelLoginState::Online;
  qelError()("b2==nil || b2key==nil error");
  return QelLoginState::OffLine;
}

void QelAuthexManagerImpl::clearLoginInfo(const QString& account) {
  queue_.sync([&] {
    const QString uid = accounts_.getUidByAccount(account);
    if (uid.isEmpty()) return;
    authex_->clearUserLoginData_v2(uid);
    accounts_.removeB2(uid);
  });
}

bool QelAuthexManagerImpl::isSigValid(uint32_t sigType, const QString& account) const {
  return accounts_.isSigValid(sigType, account);
}

QVariantMap QelAuthexManagerImpl::getAllUserLoginInfo(uint32_t sigBitmap) const {
  return accounts_.allTickets(sigBitmap);
}

QString QelAuthexManagerImpl::lastLoginUser() const {
  return authex_->lastLoginUser();
}

void QelAuthexManagerImpl::setFaceImgType(uint16_t type) {
  authex_->setFaceImgType(type);
}

bool QelAuthexManagerImpl::addSKeyDomain(const QString& domain) {
  return authex_->addSKeyDomain(domain);
}

QList<std::shared_ptr<NewQelMemSig>> QelAuthexManagerImpl::getSKeyByDomain(
    const QString& domain) const {
  return accounts_.webKeys(account().uid, domain);
}

// ---- Quick login.

bool QelAuthexManagerImpl::canQuickLogin() const {
  return perform([this] {
           const QString uid = account().uid;
           qelDebug()("canQuickLogin loginState:%d, uid:%s", static_cast<int>(step_),
                      qUtf8Printable(uid));
           return step_ == Step::NoAction && !uid.isEmpty() ? 0 : kWrongState;
         }) == 0;
}

int QelAuthexManagerImpl::quickLogin(QuickLoginBlock block, uint32_t dstAppid, uint32_t dstSubAppid,
                                     const QString& dstSourceApplication, const QString& dstScheme,
                                     double timeout, const QString& timeoutScheme) {
  return perform([&]() -> int {
    if (!canQuickLogin()) return kWrongState;
    handOver_ = std::make_shared<AuthexHandOver>(authex_, std::move(block));
    int64_t tag = 0;
    const int result = authex_->quickLoginActiveStart_v2(
        account().uid, serviceAppid_, static_cast<uint32_t>(appid_), dstAppid, dstSubAppid,
        dstSourceApplication, dstScheme, handOver_, &tag);
    if (result == AuthexResult::sent) handOver_->limit(tag, timeout, timeoutScheme);
    qelError()("quickLogin result:%d", result);
    return result;
  });
}

bool QelAuthexManagerImpl::canQuickLoginWithScheme(const QString& scheme) const {
  return authex_->canQuickLogin_v2(scheme);
}

bool QelAuthexManagerImpl::quickLoginWithScheme(const QString& scheme, int32_t useApp) {
  return authex_->quickLogin_v2(serviceAppid_, static_cast<uint32_t>(appid_), scheme, useApp);
}

int QelAuthexManagerImpl::quickLoginWithAPP(const QelLoginDictionary& info,
                                            std::shared_ptr<QelLoginResultDelegate> delegate) {
  qelVerbose()("quickLoginWithAPP");
  return perform([&] {
    const int result = beginLogin(Step::QuickLogin, info, std::move(delegate));
    return result != 0 ? result : startQuickLogin(info[loginKey(Key::QuickLoginUrl)]);
  });
}

int QelAuthexManagerImpl::startQuickLogin(const QVariant& answerUrl) {
  using Answer = AuthexSdk_v2::QuickLoginResult;
  const bool isText = answerUrl.typeId() == QMetaType::QString;
  const Answer answer = authex_->quickLoginResult_v2(isText ? platform::Url(answerUrl.toString())
                                                            : answerUrl.value<platform::Url>());
  if (answer.code == 0 && answer.action == Answer::cancelled) {
    fail(kLoginFailed, 0, "登录取消");
    return kQuickLoginCancelled;
  }
  if (answer.code != 0 || answer.uin == 0) {
    qelError()("quickLoginWithAPP quickLoginResult_v2 error:%d", answer.code);
    fail(kLoginFailed, answer.code, kTryAgain);
    return kLoginFailed;
  }
  const int result = requestTickets(QString::number(answer.uin), {}, AuthexLoginFlag::rememberedOld,
                                    kQuickLoginTickets);
  if (result == AuthexResult::sent) return 0;
  qelError()("quickLoginWithAPP exchage sig error:%d", result);
  fail(kLoginFailed, result, kTryAgain);
  return kLoginFailed;
}

QVariantMap QelAuthexManagerImpl::getQuickLoginAdUrl(const QString& account,
                                                     const QString& bundleId) const {
  return AuthexSdk_v2::getQuickLoginAdUrl(account, bundleId);
}
