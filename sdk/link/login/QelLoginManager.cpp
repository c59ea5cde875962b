#include "sdk/link/login/QelLoginManager.h"

#include <algorithm>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/login/LoginCallbacks.h"
#include "sdk/link/login/SignOuts.h"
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

void QelLoginManager::onTaskAndWait(const std::function<void()>& body) {
  CXPTaskBase::RunAndWait(context_->task, weak_from_this(), body);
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
  limit_.stop();
  for (const int64_t seqNo : outdated) context_->requestManager->cancelRequestBySeq(seqNo);
  return number;
}

int QelLoginManager::login(const QelLoginInfo& info,
                           const std::shared_ptr<QelLoginCallback>& callback) {
  if (!context_->requestManager || !context_->dataSource || !context_->sessionManager) {
    return QelErrorCode::NoCollaborator;
  }
  int result = QelErrorCode::NoCollaborator;
  onTaskAndWait([&] { result = begin(info, callback); });
  return result;
}

int QelLoginManager::begin(const QelLoginInfo& info,
                           const std::shared_ptr<QelLoginCallback>& callback) {
  qelDebug()("login begin");
  beginAttempt(QelLoginState::OffLine, nullptr);  // what is cancelled next reports to nobody
  context_->requestManager->failAllRequests();
  reset(true);
  beginAttempt(QelLoginState::Logining, callback, info);
  limit_.once(kLoginLimit, weak_from_this(), [this] {
    qelError()("login timeout");
    fail(BuildErrorInfo(QelErrorCode::RequestTimeout));
  });
  if (context_->dataSource->getCurrentReachabilityStatus() == 0) {
    qelError()("network not reachable");
    fail(BuildErrorInfo(QelErrorCode::NetworkNotReachable));
    return QelErrorCode::NetworkNotReachable;
  }
  if (!context_->sessionManager->isAvaliable()) context_->sessionManager->start();
  startLogin();
  return 0;
}

int QelLoginManager::login(const std::string& uin,
                           const std::shared_ptr<QelLoginCallback>& callback) {
  if (!uin.empty()) onTaskAndWait([&] { resume(uin, callback); });
  return 0;
}

void QelLoginManager::resume(const std::string& uin,
                             const std::shared_ptr<QelLoginCallback>& callback) {
  qelInfo()("login with Uin:%s", uin.c_str());
  if (const auto stored = QelLoginManager::getUserLoginState(uin);
      stored != QelLoginState::Online) {
    qelInfo()("error, uin:%s, loginState:%s", uin.c_str(), ToString(stored));
  }
  if (uin == getUin()) {
    qelInfo()("curUin==uin, uin:%s", uin.c_str());
    // Without a callback nobody would hear that the server demands a new sign-in.
    const std::lock_guard lock(mutex_);
    if (callback_.expired()) callback_ = callback;
    return;
  }
  qelInfo()("curUin=%s, login input uin=%s", getUin().c_str(), uin.c_str());
  reset(true);
  // The account before may have made requests after its end.
  if (hadAccount_) context_->requestManager->failRequestsOfAccount();
  const std::string online = std::to_string(static_cast<int>(QelLoginState::Online));
  const std::string type = std::to_string(static_cast<int>(loginType.load()));
  beginAttempt(
      QelLoginState::Online, callback,
      QelLoginInfo{
          {Key::Uin, uin}, {Key::Uid, uin}, {Key::LoginState, online}, {Key::LoginType, type}});
  loadLoginInfo();
  setCurrentUin(uin, true);
  if (isEncryptKeyReady()) postKeyReady();
}

void QelLoginManager::reset(bool clearLoginInfo) {
  onTaskAndWait([&] {
    const OnReset what = onReset();
    const std::string account = getUin();
    qelDebug()("QelLoginManager::reset clearLoginInfo=%d, uin:%s", clearLoginInfo, account.c_str());
    const bool clears = what == OnReset::Forget || (what == OnReset::AsAsked && clearLoginInfo);
    beginAttempt(QelLoginState::OffLine, nullptr, clears ? QelLoginInfo() : allInfo());
    if (what == OnReset::Forget) this->clearLoginInfo(account);
    if (account == getUin()) return;
    hadAccount_ = true;
    context_->requestManager->failRequestsOfAccount();
  });
}

bool QelLoginManager::finishLogin(bool success) {
  bool wasRunning = false;
  onTaskAndWait([&] {
    qelDebug()("finishLogin:%d", success);
    wasRunning = state() == QelLoginState::Logining;
    if (!success) return reset(true);
    if (!wasRunning) return;
    loadLoginInfo();
    goOnline();
    if (isEncryptKeyReady()) postKeyReady();
  });
  return wasRunning;
}

void QelLoginManager::goOnline() {
  limit_.stop();
  const std::lock_guard lock(mutex_);
  state_ = QelLoginState::Online;
  info_.erase(Key::Password);  // it has served its purpose
}

void QelLoginManager::succeed() {
  const uint64_t number = attempt();
  if (!reportsBeforeOnline()) goOnline();
  setCurrentUin(getUin(), false);
  if (const auto listener = callback()) listener->loginSucceed(loginType, allInfo());
  if (number == attempt()) goOnline();
}

void QelLoginManager::fail(const QelErrorInfos& error) {
  const auto listener = callback();
  const QelLoginInfo info = allInfo();
  // First, so that the listener can sign in anew.
  finishLogin(false);
  if (listener) listener->loginFail(error, info);
}

int QelLoginManager::logout() {
  if (!context_->requestManager || !context_->notificationCenter) {
    return QelErrorCode::NoCollaborator;
  }
  onTaskAndWait([this] {
    qelDebug()("logout uid:%s", getUin().c_str());
    if (!getUin().empty()) sendLogoff();
  });
  return 0;
}

void QelLoginManager::sendLogoff() {
  beginAttempt(QelLoginState::Logouting, callback());
  context_->requestManager->failAllRequests();
  const auto callback = std::make_shared<qel::LogoutCallback>();
  callback->ifCurrent = ofThisAttempt();
  callback->success = [this] { logoutEnded(&QelLoginCallback::logoutSucceed); };
  callback->failure = [this](const QelErrorInfos& error) {
    logoutEnded([&](QelLoginCallback& listener) { listener.logoutFail(error); });
  };
  // The store still has a ticket that is just being renewed.
  if (info(Key::B2).empty()) loadLoginInfo();
  // No request of this attempt: the server is to hear of it also when another one begins at once.
  const QelRequestData request{.type = QelRequestKind::Logoff,
                               .seqNo = context_->requestManager->generateSeqNo(),
                               .callback = callback};
  qel::tellOfSignOut(*context_, QelRequestFactory::buildRequest(request, context_));
  context_->notificationCenter->postNotification(QelLoginStateChanged);
}

/// The account is forgotten here whatever the server said.
void QelLoginManager::logoutEnded(const std::function<void(QelLoginCallback&)>& tell) {
  const auto listener = callback();
  clearLoginInfo(getUin());
  setCurrentUin("", false);
  finishLogin(false);
  if (listener) tell(*listener);
}

int64_t QelLoginManager::send(QelRequestData data) {
  data.seqNo = context_->requestManager->generateSeqNo();
  {
    const std::lock_guard lock(mutex_);
    requests_.push_back(data.seqNo);
  }
  context_->requestManager->send(QelRequestFactory::buildRequest(data, context_));
  return data.seqNo;
}

// ---- The key.

bool QelLoginManager::isEncryptKeyReady() {
  if (!isTransferRequestNeedEncrypt() || !getLoginInfoByType(Key::B2).empty()) return true;
  qelError()("b2key is not ready. type:%s, state:%s", ToString(loginType), ToString(state()));
  return false;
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
      if (keyRequested_ || state_ == QelLoginState::Logining) {
        return qelDebug()("isWaitingForResponse==true, return.");
      }
      keyRequested_ = true;
    }
    qelVerbose()("[LoginMgr] renewB2");
    // Requests wait until there is a new one. The store keeps the old one until then: an account
    // without any counts as signed out at the next start.
    if (!getLoginInfoByType(Key::B2Key).empty()) {
      setInfo(Key::B2, "");
      setInfo(Key::B2Key, "");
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
  QelLoginInfo values = allInfo();
  std::erase_if(values,
                [&](const auto& entry) { return std::ranges::count(keys, entry.first) == 0; });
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
  if (!uin.empty() && phone) onTaskAndWait([&] { phone->delLoginInfo(loginType, uin); });
}

void QelLoginManager::setCurrentUin(const std::string& uin, bool save) {
  const std::string before = std::exchange(context_->configManager->uin, uin);
  // Pushes are told to be new by the last one's time, which says nothing of another account's.
  if (before != uin) context_->configManager->pushTime = 0;
  if (save) context_->configManager->saveConfigToFile();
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
  std::unique_lock lock(mutex_);
  std::shared_ptr<QelLoginCallback> listener = callback_.lock();
  lock.unlock();
  if (!listener) qelError()("%s is NULL", "callback");
  return listener;
}

void QelLoginManager::setCallback(const std::shared_ptr<QelLoginCallback>& callback) {
  const std::lock_guard lock(mutex_);
  callback_ = callback;
}

void QelLoginManager::needReLogin(const std::string& message) {
  if (const auto listener = callback()) listener->needReLogin(message);
}
