#include "sdk/link/facade/NewQelSdkHelper.h"

#include "base/Clock.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/link/facade/QelLoggerWrapper.h"
#include "sdk/link/facade/login/QelAuthexManagerImpl.h"
#include "sdk/link/facade/login/QelAuthexUserInfo.h"
#include "sdk/link/facade/login/QelMigrationManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/login/facade/AuthexSdk_v2.h"

namespace {

using Key = QelLoginInfoType;
using Base = QelBaseLoginManager;
using Authex = QelAuthexManagerImpl;

constexpr int64_t kDaySeconds = 86'400;
constexpr int kAlreadyRenewing = -707;

TovraLoginUserInfo userOf(const QelLoginDictionary& resInfo) {
  const auto user = QelAuthexUserInfo::from(resInfo.value(loginKey(Key::UserInfo)));
  if (!user) return {};
  return {user->dwUserUin, user->sUserMainAccount, user->wFaceId,
          user->cAge,      user->cGender,          user->sNickName};
}

/// Brings the results of one login to its delegate, on main.
class MainRelay final : public QelAuthexResultDelegate {
 public:
  explicit MainRelay(std::shared_ptr<NewQelLoginDelegate> delegate)
      : delegate_(std::move(delegate)) {}

  void loginSucceed(QelLoginType type, const QelLoginDictionary& resInfo) override {
    qelDebug()("登陆成功, accType:%d, resInfo:%s", static_cast<int>(type),
               qUtf8Printable(redactedText(resInfo)));
    tell([=](NewQelLoginDelegate& delegate) {
      delegate.loginSucceedAccount(resInfo, userOf(resInfo));
      delegate.loginSucceed(type, resInfo);
    });
  }

  void loginFailed(const QelErrorDictionary& error, const QelLoginDictionary& reqInfo) override {
    qelDebug()("登陆失败");
    tell([=](NewQelLoginDelegate& delegate) {
      delegate.loginFailedAccount(reqInfo, "");
      delegate.loginFailed(error, reqInfo);
    });
  }

  void inputPassword() override {
    qelDebug()("需要用户输入密码才能登录");
    tell(&NewQelLoginDelegate::inputPassword);
  }

  void needVerifyCode(const QByteArray& picture, const QString& wording) override {
    qelDebug()("需要输入验证码");
    tell([=](NewQelLoginDelegate& delegate) { delegate.needVerifyCode(picture, wording); });
  }

 private:
  void tell(std::function<void(NewQelLoginDelegate&)> call) const {
    if (!delegate_) return;
    platform::Queue::main().async(
        [delegate = delegate_, call = std::move(call)] { call(*delegate); });
  }

  const std::shared_ptr<NewQelLoginDelegate> delegate_;
};

}  // namespace

template <class Manager, class Operation, class... Arguments>
auto NewQelSdkHelper::ask(Operation Manager::*operation, Arguments&&... arguments) const {
  using Result = std::invoke_result_t<decltype(operation), Manager&, Arguments...>;
  const auto manager = std::dynamic_pointer_cast<Manager>(loginManager());
  return manager ? ((*manager).*operation)(std::forward<Arguments>(arguments)...) : Result();
}

const std::shared_ptr<NewQelSdkHelper>& NewQelSdkHelper::sharedInstance() {
  QelLoggerWrapper::sharedInstance();
  return base::shared<NewQelSdkHelper>();
}

void NewQelSdkHelper::setAppInfo(const QelAppInfo& info) {
  QelSDK::setAppInfo(info);
  setLoginType(QelLoginType::Authex);
}

void NewQelSdkHelper::resetQelSession() {
  qelInfo()("resetQelSession");
  reset(true);
}

void NewQelSdkHelper::resetQelConnection(bool reconnect) {
  qelInfo()("resetQelConnection, reconnect = %d", reconnect);
  reset(reconnect);
}

// ---- The log.

void NewQelSdkHelper::log(int level, const QString& module, const QVariantMap& extraFields,
                          const QString& message, std::source_location place) const {
  QelLoggerWrapper::sharedInstance()->log(level, module, extraFields, message, place);
}

void NewQelSdkHelper::uploadLogWithConfig(const QVariantMap& config) {
  const int64_t now = base::clock().wallSeconds();
  uploadLogWithConfig(config, QDateTime::fromSecsSinceEpoch(now - kDaySeconds),
                      QDateTime::fromSecsSinceEpoch(now));
}

void NewQelSdkHelper::uploadLogWithConfig(const QVariantMap& config, const QDateTime& begin,
                                          const QDateTime& end) {
  reportDebugLog(config.value("title").toString(), config.value("content").toString(),
                 static_cast<double>(begin.toSecsSinceEpoch()),
                 static_cast<double>(end.toSecsSinceEpoch()));
}

// ---- Logging in and out.

int NewQelSdkHelper::loginWithInfo(const QelLoginDictionary& info,
                                   std::shared_ptr<NewQelLoginDelegate> delegate) {
  return ask(&Base::loginWithInfo, info, std::make_shared<MainRelay>(std::move(delegate)));
}

int NewQelSdkHelper::loginWithPasswordMD5(const QString& account, const QString& passwordMD5,
                                          bool forceVerifyPwd,
                                          std::shared_ptr<NewQelLoginDelegate> delegate) {
  resetLogin();
  return loginWithInfo({{loginKey(Key::Account), account},
                        {loginKey(Key::Password), passwordMD5},
                        {loginKey(Key::IsPasswordMD5), true},
                        {loginKey(Key::ForceVerifyPwd), forceVerifyPwd}},
                       std::move(delegate));
}

void NewQelSdkHelper::setCurUid(const QString& account) {
  ask(&Base::autoLoginWithAccount, account);
}

void NewQelSdkHelper::resetLogin() {
  ask(&Base::resetLogin);
}

void NewQelSdkHelper::logout() {
  ask(&Base::logout);
}

void NewQelSdkHelper::clearUserLoginData(const QString& account) {
  ask(&Base::clearLoginInfo, account);
}

void NewQelSdkHelper::refreshVerifyCode() {
  ask(&Authex::refreshVerifyCode);
}

void NewQelSdkHelper::submitVerifyCode(const QString& code) {
  ask(&Authex::submitVerifyCode, code);
}

// ---- The account and its tickets.

QVariant NewQelSdkHelper::getLoginResInfoKey(Key key) const {
  return ask(&Base::getLoginInfo, key);
}

QVariant NewQelSdkHelper::getSTKey() const {
  qelDebug()("getSTKey");
  return getLoginResInfoKey(Key::StKey);
}

QVariant NewQelSdkHelper::getSigByType(int32_t sigType) const {
  static const QHash<int32_t, Key> keys{
      {19, Key::B2},  {20, Key::B2Key},  {21, Key::EncryptedA2}, {64, Key::A2},
      {128, Key::St}, {4096, Key::SKey}, {131072, Key::VKey}};
  return keys.contains(sigType) ? getLoginResInfoKey(keys[sigType]) : QVariant();
}

QelLoginState NewQelSdkHelper::getUserLoginState(const QString& account) const {
  return ask(&Base::getUserLoginState, account);
}

bool NewQelSdkHelper::renewSig(uint32_t sigType) {
  if (loginType() != QelLoginType::Authex || getCurrentAccount().toString().isEmpty()) return false;
  const int result = ask(&Authex::refreshAuthexSig, sigType);
  return result == 0 || result == kAlreadyRenewing;
}

bool NewQelSdkHelper::isSigValid(uint32_t sigType, const QString& account) const {
  return ask(&Authex::isSigValid, sigType, account);
}

QString NewQelSdkHelper::lastAuthexUser() const {
  return ask(&Authex::lastLoginUser);
}

void NewQelSdkHelper::setFaceImgType(uint16_t type) {
  ask(&Authex::setFaceImgType, type);
}

bool NewQelSdkHelper::addSKeyDomain(const QString& domain) {
  return ask(&Authex::addSKeyDomain, domain);
}

QList<std::shared_ptr<NewQelMemSig>> NewQelSdkHelper::getSKeyByDomain(const QString& domain) const {
  return ask(&Authex::getSKeyByDomain, domain);
}

void NewQelSdkHelper::synchronizeLoginInfoToOldFormat() {
  QelMigrationManager::reverseMigrate();
}

// ---- Quick login.

bool NewQelSdkHelper::canQuickLoginWithAPP(const QString& scheme) const {
  return ask(&Authex::canQuickLoginWithScheme, scheme);
}

bool NewQelSdkHelper::quickLogin(const QString& scheme) {
  return ask(&Authex::quickLoginWithScheme, scheme, 1);
}

int NewQelSdkHelper::quickLoginWithAPP(const platform::Url& url,
                                       std::shared_ptr<NewQelLoginDelegate> delegate) {
  const QelLoginDictionary info{{loginKey(Key::QuickLoginUrl), url.text()}};
  return ask(&Authex::quickLoginWithAPP, info, std::make_shared<MainRelay>(std::move(delegate)));
}

bool NewQelSdkHelper::canQuickLogin() const {
  return ask(&Authex::canQuickLogin);
}

int NewQelSdkHelper::quickLogin(std::function<void(const platform::Url&)> block, uint32_t dstAppid,
                                uint32_t dstSubAppid, const QString& dstSourceApplication,
                                const QString& dstScheme, double timeout,
                                const QString& timeoutScheme) {
  return ask(&Authex::quickLogin, std::move(block), dstAppid, dstSubAppid, dstSourceApplication,
             dstScheme, timeout, timeoutScheme);
}

QVariantMap NewQelSdkHelper::getQuickLoginAdUrl(const QString& account,
                                                const QString& bundleId) const {
  return ask(&Authex::getQuickLoginAdUrl, account, bundleId);
}

// ---- The login SDK itself.

std::shared_ptr<AuthexSdk_v2> NewQelSdkHelper::getAuthexSdk() const {
  return loginType() == QelLoginType::Authex ? Authex::getAuthexSdk() : nullptr;
}

void NewQelSdkHelper::setAuthexLogLevel(int level) {
  if (const auto sdk = getAuthexSdk()) sdk->setLogLevel(level);
}

void NewQelSdkHelper::setAuthexServer(const QString& host, uint16_t port) {
  if (const auto sdk = getAuthexSdk()) sdk->setRemortServer(host, port);
}
