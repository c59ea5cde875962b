#include "sdk/link/login/QelLoginManager.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/login/LoginAnswers.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

using Key = QelLoginInfoType;

constexpr base::Millis kLoginLimit = std::chrono::seconds(120);

}  // namespace

QelLoginManager::QelLoginManager(QelContext* context) : context_(context), limit_(context->task) {}

QelLoginManager::~QelLoginManager() = default;

void QelLoginManager::onTask(std::function<void()> body) {
  CXPTaskBase::Run(context_->task, weak_from_this(), std::move(body));
}

// ---- Attempts.

uint64_t QelLoginManager::attempt() const {
  const std::lock_guard lock(mutex_);
  return attempt_;
}

std::function<void(const std::function<void()>&)> QelLoginManager::ofThisAttempt() {
  return [self = weak_from_this(), number = attempt()](const std::function<void()>& body) {
    const auto alive = self.lock();
    if (alive && alive->attempt() == number) body();
  };
}

uint64_t QelLoginManager::beginAttempt(QelLoginState state,
                                       const std::shared_ptr<QelLoginCallback>& callback,
                                       const std::optional<QelLoginInfo>& info) {
  std::vector<int64_t> outdated;
  uint64_t number = 0;
  {
    const std::lock_guard lock(mutex_);
    number = ++attempt_;
    state_ = state;
    callback_ = callback;
    keyRequested_ = false;
    if (info) info_ = *info;
    outdated.swap(requests_);
  }
  for (const int64_t seqNo : outdated) context_->requestManager->cancelRequestBySeq(seqNo);
  return number;
}

int QelLoginManager::login(const QelLoginInfo& info,
                           const std::shared_ptr<QelLoginCallback>& callback) {
  if (!context_->requestManager || !context_->dataSource || !context_->sessionManager) {
    return QelErrorCode::NoCollaborator;
  }
  reset(true);  // first: what is cancelled next must not report to the new login
  context_->requestManager->cancelAllRequest();
  const uint64_t number = beginAttempt(QelLoginState::Logining, callback, info);
  const bool reachable = context_->dataSource->getCurrentReachabilityStatus() != 0;
  onTask([this, number, reachable] { begin(number, reachable); });
  return reachable ? 0 : QelErrorCode::NetworkNotReachable;
}

void QelLoginManager::begin(uint64_t number, bool reachable) {
  if (number != attempt()) return;
  limit_.once(kLoginLimit, weak_from_this(), [this, number] {
    if (number == attempt()) fail(BuildErrorInfo(QelErrorCode::RequestTimeout));
  });
  if (!reachable) return fail(BuildErrorInfo(QelErrorCode::NetworkNotReachable));
  if (!context_->sessionManager->isAvaliable()) context_->sessionManager->start();
  startLogin();
}

int QelLoginManager::login(const std::string& uin,
                           const std::shared_ptr<QelLoginCallback>& callback) {
  if (uin.empty() || uin == getUin()) return 0;
  reset(true);
  const std::string online = std::to_string(static_cast<int>(QelLoginState::Online));
  const std::string type = std::to_string(static_cast<int>(loginType.load()));
  beginAttempt(
      QelLoginState::Online, callback,
      QelLoginInfo{
          {Key::Uin, uin}, {Key::Uid, uin}, {Key::LoginState, online}, {Key::LoginType, type}});
  loadLoginInfo();
  setCurrentUin(uin, true);
  onTask([this] {
    if (isEncryptKeyReady()) postKeyReady();
  });
  return 0;
}

void QelLoginManager::reset(bool clearLoginInfo) {
  const OnReset what = onReset();
  const std::string account = what == OnReset::Forget ? getUin() : "";
  beginAttempt(QelLoginState::OffLine, nullptr);
  this->clearLoginInfo(account);
  if (what == OnReset::Forget || (what == OnReset::AsAsked && clearLoginInfo)) {
    const std::lock_guard lock(mutex_);
    info_.clear();
  }
}

void QelLoginManager::finishLogin(bool success) {
  onTask([this, success] {
    limit_.stop();
    if (!success) return reset(true);
    const std::lock_guard lock(mutex_);
    state_ = QelLoginState::Online;
  });
}

void QelLoginManager::succeed() {
  finishLogin(true);
  setCurrentUin(getUin(), false);
  if (const auto listener = callback()) listener->loginSucceed(loginType, allInfo());
}

void QelLoginManager::fail(const QelErrorInfos& error) {
  const auto listener = callback();
  const QelLoginInfo info = allInfo();
  // First, so that the listener can sign in anew.
  finishLogin(false);
  if (listener) listener->loginFail(error, info);
}

int QelLoginManager::logout() {
  if (getUin().empty()) return 0;
  if (!context_->requestManager || !context_->notificationCenter) {
    return QelErrorCode::NoCollaborator;
  }
  context_->requestManager->cancelAllRequest();
  const uint64_t number = beginAttempt(QelLoginState::Logouting, callback());
  onTask([this, number] {
    if (number != attempt()) return;
    const auto answer = std::make_shared<qel::LogoutAnswer>();
    answer->ifCurrent = ofThisAttempt();
    answer->success = [this] { logoutEnded(&QelLoginCallback::logoutSucceed); };
    answer->failure = [this](const QelErrorInfos& error) {
      logoutEnded([&](QelLoginCallback& listener) { listener.logoutFail(error); });
    };
    send(QelRequestKind::Logoff, answer);
    context_->notificationCenter->postNotification(QelLoginStateChanged);
  });
  return 0;
}

/// The account is forgotten here whatever the server said.
void QelLoginManager::logoutEnded(const std::function<void(QelLoginCallback&)>& tell) {
  const auto listener = callback();
  clearLoginInfo(getUin());
  setCurrentUin("", false);
  finishLogin(false);
  if (listener) tell(*listener);
}

int64_t QelLoginManager::send(QelRequestKind kind, std::shared_ptr<QelRequestCallback> callback,
                              int64_t wid) {
  QelRequestData data;
  data.type = kind;
  data.seqNo = context_->requestManager->generateSeqNo();
  data.callback = std::move(callback);
  data.uin = wid;
  {
    const std::lock_guard lock(mutex_);
    requests_.push_back(data.seqNo);
  }
  context_->requestManager->send(QelRequestFactory::buildRequest(data, context_));
  return data.seqNo;
}

// ---- The key.

bool QelLoginManager::isEncryptKeyReady() {
  return !isTransferRequestNeedEncrypt() || !getLoginInfoByType(Key::B2).empty();
}

void QelLoginManager::loginWithKey() {
  {
    const std::lock_guard lock(mutex_);
    if (std::exchange(keyRequested_, true)) return;
  }
  if (const int error = requestKey(); error != 0) keyFailed(BuildErrorInfo(error));
}

void QelLoginManager::renewEncryptKey() {
  onTask([this] {
    {
      const std::lock_guard lock(mutex_);
      if (keyRequested_ || state_ == QelLoginState::Logining) return;
      keyRequested_ = true;
    }
    // Requests wait until there is a new one.
    if (!getLoginInfoByType(Key::B2Key).empty()) {
      setLoginInfoByType(Key::B2, "");
      setLoginInfoByType(Key::B2Key, "");
    }
    if (requestKey() == 0) return;
    const std::lock_guard lock(mutex_);
    keyRequested_ = false;
  });
}

void QelLoginManager::keyObtained(bool store) {
  bool signingIn = false;
  {
    const std::lock_guard lock(mutex_);
    keyRequested_ = false;
    signingIn = state_ == QelLoginState::Logining;
  }
  if (store) storeLoginInfo();
  const uint64_t number = attempt();
  if (signingIn) succeed();
  if (number == attempt()) postKeyReady();
}

void QelLoginManager::keyFailed(const QelErrorInfos& error) {
  qelError()("no B2 key: %s", error.description().c_str());
  bool signingIn = false;
  {
    const std::lock_guard lock(mutex_);
    keyRequested_ = false;
    signingIn = state_ == QelLoginState::Logining;
  }
  if (signingIn) fail(error);
}

void QelLoginManager::postKeyReady() {
  context_->notificationCenter->postNotification(QelB2KeyIsReady);
  if (!context_->sessionManager->isAvaliable()) return;
  context_->notificationCenter->postNotification(
      QelConnectionStatusChanged,
      std::map<std::string, int>{{"kQelStatus", 2}, {"kQelSessionException", 0}});
}

// ---- What is known of the account.

QelLoginState QelLoginManager::state() const {
  const std::lock_guard lock(mutex_);
  return state_;
}

QelLoginState QelLoginManager::getUserLoginState(const std::string& uin) {
  const std::string stored = getLoginInfoByType(uin, Key::LoginState);
  return static_cast<QelLoginState>(Util::str2Int(stored));
}

std::string QelLoginManager::info(Key type) const {
  const std::lock_guard lock(mutex_);
  const auto entry = info_.find(type);
  return entry == info_.end() ? "" : entry->second;
}

void QelLoginManager::setInfo(Key type, const std::string& value) {
  const std::lock_guard lock(mutex_);
  info_[type] = value;
}

QelLoginInfo QelLoginManager::allInfo() const {
  const std::lock_guard lock(mutex_);
  return info_;
}

std::string QelLoginManager::getLoginInfoByType(Key type) {
  {
    const std::lock_guard lock(mutex_);
    const auto entry = info_.find(type);
    if (entry != info_.end()) return entry->second;
  }
  QelLoginInfo stored = {{type, ""}};
  const std::string uin = getUin();
  const auto& phone = context_->dataSource->localSystem;
  if (!uin.empty() && phone) phone->getLoginInfo(loginType, uin, stored);
  return stored[type];
}

std::string QelLoginManager::getLoginInfoByType(const std::string& uin, Key type) {
  if (uin == getUin()) return getLoginInfoByType(type);
  QelLoginInfo stored = {{type, ""}};
  const auto& phone = context_->dataSource->localSystem;
  if (!uin.empty() && phone) phone->getLoginInfo(loginType, uin, stored);
  return stored[type];
}

void QelLoginManager::setLoginInfoByType(Key type, const std::string& value) {
  setInfo(type, value);
  store({type});
}

void QelLoginManager::storeLoginInfo() {
  store(storedKeys());
}

void QelLoginManager::store(const std::vector<Key>& keys) {
  const std::string uin = getUin();
  const auto& phone = context_->dataSource->localSystem;
  if (keys.empty() || uin.empty() || !phone) return;
  QelLoginInfo values;
  for (const Key key : keys) values[key] = info(key);
  phone->saveLoginInfo(loginType, uin, values);
}

void QelLoginManager::loadLoginInfo() {
  const std::string uin = getUin();
  const auto& phone = context_->dataSource->localSystem;
  if (uin.empty() || !phone) return;
  QelLoginInfo stored;
  for (const Key key : loadedKeys()) stored[key] = "";
  phone->getLoginInfo(loginType, uin, stored);
  for (const Key key : loadedKeys()) {
    if (!stored[key].empty()) setInfo(key, stored[key]);
  }
}

void QelLoginManager::clearLoginInfo(const std::string& uin) {
  const auto& phone = context_->dataSource->localSystem;
  if (!uin.empty() && phone) phone->delLoginInfo(loginType, uin);
}

void QelLoginManager::setCurrentUin(const std::string& uin, bool save) {
  onTask([this, uin, save] {
    context_->configManager->uin = uin;
    if (save) context_->configManager->saveConfigToFile();
  });
}

int64_t QelLoginManager::getWid() {
  return Util::str2Int(getUin());
}

bool QelLoginManager::getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  token = {0, "temp", {{0, "temp"}}};
  return true;
}

// ---- The callback.

std::shared_ptr<QelLoginCallback> QelLoginManager::callback() const {
  const std::lock_guard lock(mutex_);
  return callback_.lock();
}

void QelLoginManager::setCallback(const std::shared_ptr<QelLoginCallback>& callback) {
  const std::lock_guard lock(mutex_);
  callback_ = callback;
}

void QelLoginManager::needReLogin(const std::string& message) {
  if (const auto listener = callback()) listener->needReLogin(message);
}
