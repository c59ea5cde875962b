#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/login/QelLoginProtocol.h"

class QelBindCallback;
class QelLocalSystem;
class QelUnbindCallback;

/// One kind of login as the application drives it, over the manager that does the work. Any thread;
/// used by one at a time.
class QelBaseLoginManager {
 public:
  explicit QelBaseLoginManager(std::shared_ptr<QelLocalSystem> localSystem);
  virtual ~QelBaseLoginManager() = default;

  /// The link has a new one for each kind of login.
  void setUnderlyingLoginManager(std::shared_ptr<QelLoginManager> manager);

  /// 0 when it has begun. From now on only this delegate hears of results.
  int loginWithInfo(const QelLoginDictionary& info,
                    std::shared_ptr<QelLoginResultDelegate> delegate);
  /// None: nobody hears of them any more.
  void setLoginResultDelegate(std::shared_ptr<QelLoginResultDelegate> delegate);
  /// None when it is not known.
  std::optional<QelLoginValue> getLoginInfo(QelLoginInfoType type) const;
  virtual QelLoginState getUserLoginState(const std::string& uid) const;
  virtual void clearLoginInfo(const std::string& uid);
  void resetLogin();
  void logout();

 protected:
  class Listener;
  /// The manager below holds it weakly: replacing it here ends what it would still have told.
  std::shared_ptr<QelLoginCallback> listen(std::shared_ptr<QelLoginResultDelegate> delegate);

  std::shared_ptr<QelLoginManager> underlying_;

 private:
  const std::shared_ptr<QelLocalSystem> localSystem_;
  std::shared_ptr<QelLoginCallback> listener_;
};

/// The chat app's and the messenger's accounts.
class QelOAuthLoginManagerImpl final : public QelBaseLoginManager {
 public:
  using QelBaseLoginManager::QelBaseLoginManager;
  /// Takes up an account that has signed in before; nobody is asked or told.
  int autoLoginWithAccount(const std::string& account);
};

struct QelBindError {
  std::string domain;
  int code = 0;
  std::string message;
};

/// The installation's own number, to which accounts can be bound for pushes.
class QelWidLoginManagerImpl final : public QelBaseLoginManager {
 public:
  /// Without an error it is done. Called on the executor that asked.
  using Completion = std::function<void(const std::optional<QelBindError>&)>;
  /// How the link binds and unbinds.
  struct Requests {
    std::function<void(const std::string& uid, std::shared_ptr<QelBindCallback>)> bind;
    std::function<void(const std::string& uid, std::shared_ptr<QelUnbindCallback>)> unbind;
  };

  QelWidLoginManagerImpl(std::shared_ptr<QelLocalSystem> localSystem, Requests requests);

  void bind(const std::string& uid, Completion completion);
  void unbind(const std::string& uid, Completion completion);
  int64_t wid() const;

  /// Online for the account that is bound.
  QelLoginState getUserLoginState(const std::string& uid) const override;
  void clearLoginInfo(const std::string& uid) override;

 private:
  bool isBound(const std::string& uid) const;
  const Requests requests_;
};
