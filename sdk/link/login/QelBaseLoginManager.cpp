#include "sdk/link/login/QelBaseLoginManager.h"

#include <algorithm>
#include <array>

#include "base/Executor.h"
#include "sdk/link/core/QelLocalSystem.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/login/QelWidLoginManager.h"
#include "sdk/link/request/IdentityRequests.h"

namespace {

using Key = QelLoginInfoType;

/// What the application gets as a number or as text when a sign-in has succeeded; the rest is
/// bytes.
constexpr std::array kNumbers = {Key::LoginType,  Key::LoginState,      Key::TokenGenerateTime,
                                 Key::IsRegister, Key::TokenExpireTime, Key::AccessTokenExpireTime};
constexpr std::array kTexts = {Key::Uin,    Key::Uid,          Key::Account,    Key::OAuthCode,
                               Key::OpenId, Key::RefreshToken, Key::AccessToken};

bool isIn(const auto& keys, Key key) {
  return std::ranges::find(keys, key) != keys.end();
}

QelLoginValue valueOf(Key key, const std::string& bytes) {
  if (isIn(kNumbers, key)) return Util::str2Int(bytes);
  if (isIn(kTexts, key)) return bytes;
  return qelkel::Bytes(bytes);
}

/// Texts and bytes as they are, numbers in decimal.
std::string bytesOf(const QelLoginValue& value) {
  if (const auto* const number = std::get_if<int64_t>(&value)) return std::to_string(*number);
  if (const auto* const bytes = std::get_if<qelkel::Bytes>(&value)) return *bytes;
  return std::get<std::string>(value);
}

/// Ends a binding or its end on the executor that asked.
template <class Callback>
class BindAnswer final : public Callback {
 public:
  explicit BindAnswer(QelWidLoginManagerImpl::Completion completion)
      : completion_(std::move(completion)),
        caller_(base::Executor::current() ? base::Executor::current() : base::mainExecutor()) {}

  void didBindSuccess() { finish(std::nullopt); }
  void didUnbindSuccess() { finish(std::nullopt); }
  void didBindFail(const QelErrorInfos& error) { fail(error); }
  void didUnbindFail(const QelErrorInfos& error) { fail(error); }

 private:
  void fail(const QelErrorInfos& error) {
    const int sdkCode = error.sdkCode != 0 ? error.sdkCode : -1;
    finish(QelBindError{"QelDomainQelError", error.cloudQelCode != 0 ? error.cloudQelCode : sdkCode,
                        error.cloudQelMsg});
  }
  void finish(const std::optional<QelBindError>& error) {
    caller_->post([completion = completion_, error] { completion(error); });
  }

  const QelWidLoginManagerImpl::Completion completion_;
  const base::ExecutorPtr caller_;
};

}  // namespace

QelErrorDictionary convertToDictionary(const QelErrorInfos& error) {
  return {{"sdkcode", error.sdkCode}, {"sdkdesc", error.sdkMsg},  {"qelcode", error.qelCode},
          {"qeldesc", error.qelMsg},  {"bizcode", error.bizCode}, {"bizdesc", error.bizMsg}};
}

/// Hands the results of the manager below to the application.
class QelBaseLoginManager::Listener final : public QelLoginCallback {
 public:
  Listener(std::shared_ptr<QelLoginResultDelegate> delegate,
           std::shared_ptr<QelLocalSystem> localSystem)
      : delegate_(std::move(delegate)), localSystem_(std::move(localSystem)) {}

  void loginSucceed(QelLoginType type, const QelLoginInfo& info) override {
    QelLoginDictionary values;
    for (const auto& [key, bytes] : info) values[key] = valueOf(key, bytes);
    if (delegate_) delegate_->loginSucceed(type, values);
  }
  void loginFail(const QelErrorInfos& error, const QelLoginInfo& info) override {
    QelLoginDictionary values;
    for (const auto& [key, bytes] : info) values[key] = qelkel::Bytes(bytes);
    if (delegate_) delegate_->loginFailed(convertToDictionary(error), values);
  }
  void logoutSucceed() override {
    if (delegate_) delegate_->logoutSuccess();
  }
  void logoutFail(const QelErrorInfos& error) override {
    if (delegate_) delegate_->logoutFail(convertToDictionary(error));
  }
  void needReLogin(const std::string& message) override {
    if (!localSystem_) return;
    localSystem_->postNotification("QelNeedRelogin", std::map<std::string, BridgeObject>{
                                                         {"kQelNeedReloginErrorSummary", message}});
  }

 private:
  const std::shared_ptr<QelLoginResultDelegate> delegate_;
  const std::shared_ptr<QelLocalSystem> localSystem_;
};

QelBaseLoginManager::QelBaseLoginManager(std::shared_ptr<QelLocalSystem> localSystem)
    : localSystem_(std::move(localSystem)) {}

void QelBaseLoginManager::setUnderlyingLoginManager(std::shared_ptr<QelLoginManager> manager) {
  underlying_ = std::move(manager);
}

std::shared_ptr<QelLoginCallback> QelBaseLoginManager::listen(
    std::shared_ptr<QelLoginResultDelegate> delegate) {
  listener_ = std::make_shared<Listener>(std::move(delegate), localSystem_);
  return listener_;
}

int QelBaseLoginManager::loginWithInfo(const QelLoginDictionary& info,
                                       std::shared_ptr<QelLoginResultDelegate> delegate) {
  if (!underlying_) return QelErrorCode::NoCollaborator;
  QelLoginInfo bytes;
  for (const auto& [key, value] : info) bytes[key] = bytesOf(value);
  return underlying_->login(bytes, listen(std::move(delegate)));
}

void QelBaseLoginManager::setLoginResultDelegate(std::shared_ptr<QelLoginResultDelegate> delegate) {
  if (!underlying_) return;
  listener_ = nullptr;
  if (delegate) underlying_->setCallback(listen(std::move(delegate)));
}

std::optional<QelLoginValue> QelBaseLoginManager::getLoginInfo(Key type) const {
  const std::string bytes = underlying_ ? underlying_->getLoginInfoByType(type) : "";
  if (bytes.empty()) return std::nullopt;
  if (type == Key::LoginType) return Util::str2Int(bytes);
  // Tickets, keys and what the server wants back.
  const bool isOpaque = type == Key::ExtraData || (type >= Key::A2 && type <= Key::B2Key);
  if (isOpaque) return qelkel::Bytes(bytes);
  return bytes;
}

QelLoginState QelBaseLoginManager::getUserLoginState(const std::string& uid) const {
  return underlying_ ? underlying_->getUserLoginState(uid) : QelLoginState::OffLine;
}

void QelBaseLoginManager::clearLoginInfo(const std::string& uid) {
  if (underlying_) underlying_->clearLoginInfo(uid);
}

void QelBaseLoginManager::resetLogin() {
  if (underlying_) underlying_->reset(true);
}

void QelBaseLoginManager::logout() {
  if (underlying_) underlying_->logout();
}

int QelOAuthLoginManagerImpl::autoLoginWithAccount(const std::string& account) {
  if (!underlying_ || account.empty()) return QelErrorCode::NoCollaborator;
  return underlying_->login(account, listen(nullptr));
}

QelWidLoginManagerImpl::QelWidLoginManagerImpl(std::shared_ptr<QelLocalSystem> localSystem,
                                               Requests requests)
    : QelBaseLoginManager(std::move(localSystem)), requests_(std::move(requests)) {}

void QelWidLoginManagerImpl::bind(const std::string& uid, Completion completion) {
  requests_.bind(uid, std::make_shared<BindAnswer<QelBindCallback>>(std::move(completion)));
}

void QelWidLoginManagerImpl::unbind(const std::string& uid, Completion completion) {
  requests_.unbind(uid, std::make_shared<BindAnswer<QelUnbindCallback>>(std::move(completion)));
}

int64_t QelWidLoginManagerImpl::wid() const {
  const auto installation = std::dynamic_pointer_cast<QelWidLoginManager>(underlying_);
  return installation ? installation->getWid() : 0;
}

bool QelWidLoginManagerImpl::isBound(const std::string& uid) const {
  return underlying_ && !uid.empty() && uid == underlying_->getUid();
}

QelLoginState QelWidLoginManagerImpl::getUserLoginState(const std::string& uid) const {
  return isBound(uid) ? QelLoginState::Online : QelLoginState::OffLine;
}

void QelWidLoginManagerImpl::clearLoginInfo(const std::string& uid) {
  if (isBound(uid)) underlying_->clearLoginInfo(underlying_->getUin());
}
