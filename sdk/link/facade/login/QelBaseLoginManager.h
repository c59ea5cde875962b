#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "sdk/link/facade/login/QelLoginProtocol.h"

class QelLoginCallback;
class QelLoginManager;
class QelUniversalSDK;

/// One login type as the app drives it, over the core's manager that does the work. Made by
/// std::make_shared. Any thread; calls that change the login wait for the SDK task.
class QelBaseLoginManager : public std::enable_shared_from_this<QelBaseLoginManager> {
 public:
  explicit QelBaseLoginManager(std::shared_ptr<QelUniversalSDK> sdkInstance);
  virtual ~QelBaseLoginManager() = default;

  /// The core has a new one for each login type.
  void setUnderlyingLoginManager(std::shared_ptr<QelLoginManager> manager);

  /// 0 when it has begun. From now on only this delegate hears of results.
  virtual int loginWithInfo(const QelLoginDictionary& info,
                            std::shared_ptr<QelLoginResultDelegate> delegate);
  /// Resumes an account that has logged in before, without a request or a result. -805 for login
  /// types without accounts.
  virtual int autoLoginWithAccount(const QString& account);
  /// With null nobody hears of results any more.
  void setLoginResultDelegate(std::shared_ptr<QelLoginResultDelegate> delegate);
  /// Invalid when it is not known.
  virtual QVariant getLoginInfo(QelLoginInfoType type) const;
  virtual QelLoginState getUserLoginState(const QString& uid) const;
  virtual void clearLoginInfo(const QString& uid);
  virtual void resetLogin();
  void logout();

 protected:
  std::shared_ptr<QelLoginManager> underlying() const;
  /// A new callback for the core. The one before it is told nothing more.
  std::shared_ptr<QelLoginCallback> listen(std::shared_ptr<QelLoginResultDelegate> delegate);
  /// Runs the handling of one result of the core; by default at once, on the SDK task.
  virtual void handleResult(const std::function<void()>& step) { step(); }

  const std::shared_ptr<QelUniversalSDK> sdkInstance_;

 private:
  class Listener;
  bool isListening(const QelLoginCallback* listener) const;

  mutable std::mutex mutex_;
  std::shared_ptr<QelLoginManager> underlying_;
  std::shared_ptr<QelLoginCallback> listener_;
};
