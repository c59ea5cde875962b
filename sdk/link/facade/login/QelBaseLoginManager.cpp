#include "sdk/link/facade/login/QelBaseLoginManager.h"

#include "platform/foundation/NotificationCenter.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/wire/QelLog.h"

using Key = QelLoginInfoType;

/// Hands the results of the core's manager to the app's delegate.
class QelBaseLoginManager::Listener final : public QelLoginCallback,
                                            public std::enable_shared_from_this<Listener> {
 public:
  Listener(std::weak_ptr<QelBaseLoginManager> owner,
           std::shared_ptr<QelLoginResultDelegate> delegate)
      : owner_(std::move(owner)),
        delegate_(delegate ? std::move(delegate) : std::make_shared<QelLoginResultDelegate>()) {}

  void loginSucceed(QelLoginType type, const QelLoginInfo& info) override {
    QelLoginDictionary values;
    for (const auto& [key, bytes] : info) values[loginKey(key)] = loginValueFromBytes(key, bytes);
    report(Then::keep, [=](auto& delegate) { delegate.loginSucceed(type, values); });
  }
  void loginFail(const QelErrorInfos& error, const QelLoginInfo& info) override {
    QelLoginDictionary values;
    for (const auto& [key, bytes] : info) values[loginKey(key)] = QByteArray::fromStdString(bytes);
    report(Then::reset,
           [=](auto& delegate) { delegate.loginFailed(convertToDictionary(error), values); });
  }
  void logoutSucceed() override {
    report(Then::reset, [](auto& delegate) { delegate.logoutSuccess(); });
  }
  void logoutFail(const QelErrorInfos& error) override {
    report(Then::reset, [=](auto& delegate) { delegate.logoutFail(convertToDictionary(error)); });
  }
  void needReLogin(const std::string& message) override {
    platform::NotificationCenter::shared()->postLater(
        "QelNeedRelogin", {},
        QVariantMap{{"kQelNeedReloginErrorSummary", QString::fromStdString(message)}});
  }

 private:
  enum class Then { keep, reset };

  void report(Then then, std::function<void(QelLoginResultDelegate&)> tell) {
    const auto owner = owner_.lock();
    if (!owner) return;
    owner->handleResult([self = shared_from_this(), owner, then, tell = std::move(tell)] {
      if (!owner->isListening(self.get())) return;
      tell(*self->delegate_);
      // The delegate may have begun the next login.
      if (then == Then::reset && owner->isListening(self.get())) owner->resetLogin();
    });
  }

  const std::weak_ptr<QelBaseLoginManager> owner_;
  const std::shared_ptr<QelLoginResultDelegate> delegate_;
};

QelBaseLoginManager::QelBaseLoginManager(std::shared_ptr<QelUniversalSDK> sdkInstance)
    : sdkInstance_(std::move(sdkInstance)) {}

void QelBaseLoginManager::setUnderlyingLoginManager(std::shared_ptr<QelLoginManager> manager) {
  const std::lock_guard lock(mutex_);
  underlying_.swap(manager);
}

std::shared_ptr<QelLoginManager> QelBaseLoginManager::underlying() const {
  const std::lock_guard lock(mutex_);
  return underlying_;
}

std::shared_ptr<QelLoginCallback> QelBaseLoginManager::listen(
    std::shared_ptr<QelLoginResultDelegate> delegate) {
  std::shared_ptr<QelLoginCallback> other =
      std::make_shared<Listener>(weak_from_this(), std::move(delegate));
  const std::lock_guard lock(mutex_);
  listener_.swap(other);
  return listener_;
}

bool QelBaseLoginManager::isListening(const QelLoginCallback* listener) const {
  const std::lock_guard lock(mutex_);
  return listener_.get() == listener;
}

int QelBaseLoginManager::loginWithInfo(const QelLoginDictionary& info,
                                       std::shared_ptr<QelLoginResultDelegate> delegate) {
  const auto core = underlying();
  if (!core) return QelErrorCode::NoCollaborator;
  QelLoginInfo values;
  for (auto entry = info.begin(); entry != info.end(); ++entry) {
    if (const auto bytes = bytesFromLoginValue(entry.value())) {
      values[static_cast<Key>(entry.key())] = *bytes;
    } else {
      qelInfo()("this value[%s] type can't be handle!", entry->isValid() ? entry->typeName() : "");
    }
  }
  return core->login(values, listen(std::move(delegate)));
}

int QelBaseLoginManager::autoLoginWithAccount(const QString&) {
  return QelErrorCode::NoCollaborator;
}

void QelBaseLoginManager::setLoginResultDelegate(std::shared_ptr<QelLoginResultDelegate> delegate) {
  if (const auto core = underlying()) core->setCallback(listen(std::move(delegate)));
}

QVariant QelBaseLoginManager::getLoginInfo(Key type) const {
  const auto core = underlying();
  const std::string bytes = core ? core->getLoginInfoByType(type) : "";
  if (bytes.empty()) return {};
  const bool isOpaque = type == Key::ExtraData || (type >= Key::A2 && type <= Key::B2Key);
  if (isOpaque || type == Key::LoginType) return loginValueFromBytes(type, bytes);
  return QString::fromStdString(bytes);
}

QelLoginState QelBaseLoginManager::getUserLoginState(const QString& uid) const {
  const auto core = underlying();
  return core ? core->getUserLoginState(uid.toStdString()) : QelLoginState::OffLine;
}

void QelBaseLoginManager::clearLoginInfo(const QString& uid) {
  if (const auto core = underlying()) core->clearLoginInfo(uid.toStdString());
}

void QelBaseLoginManager::resetLogin() {
  if (const auto core = underlying()) core->reset(true);
}

void QelBaseLoginManager::logout() {
  if (const auto core = underlying()) core->logout();
}
