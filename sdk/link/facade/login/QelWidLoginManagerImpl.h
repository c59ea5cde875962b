#pragma once

#include "platform/foundation/Error.h"
#include "sdk/link/facade/login/QelBaseLoginManager.h"

/// The installation's own number, to which an account can be bound for pushes. Any thread.
/// The app does not use it yet.
class QelWidLoginManagerImpl final : public QelBaseLoginManager {
 public:
  /// Called later, on the queue that asked.
  using Completion = std::function<void(const platform::Error&)>;

  using QelBaseLoginManager::QelBaseLoginManager;

  void bind(const QString& uid, Completion completion);
  void unbind(const QString& uid, Completion completion);
  int64_t wid() const;

  /// Online for the account that is bound.
  QelLoginState getUserLoginState(const QString& uid) const override;
  void clearLoginInfo(const QString& uid) override;

 private:
  bool isBound(const QString& uid) const;
};
