#pragma once

#include "sdk/link/facade/login/QelBaseLoginManager.h"

/// The accounts of the chat app and the messenger, which log in by an authorisation. Any thread.
class QelOAuthLoginManagerImpl final : public QelBaseLoginManager {
 public:
  using QelBaseLoginManager::QelBaseLoginManager;

  int autoLoginWithAccount(const QString& account) override;
  /// Only logged.
  void setOAuthProfileUid(const QString& uid) const;
};
