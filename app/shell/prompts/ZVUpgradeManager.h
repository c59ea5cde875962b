#pragma once

#include "app/services/account/Retry.h"
#include "app/services/account/ZVServiceManager.h"
#include "app/shell/prompts/OwnQuestion.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Asks shortly after each sign-in whether there is a newer version. An optional one is offered
/// every three days, a forced one at every check. On the main thread.
class ZVUpgradeManager final : public ZVServiceProtocol {
 public:
  static const std::shared_ptr<ZVUpgradeManager>& sharedInstance();

  void willLogin() override;
  void willLogout() override;

  /// As the last response has said.
  static bool hasaNewVersion();
  /// The product's page in the store, as the deployment names it.
  static QString storePage();
  static void updateApplication();

 private:
  void checkUpdate();
  void processUpdateInfo(const ZelvarUpdateInfo& info);

  platform::Timer check_;
  Retry retry_;
  OwnQuestion question_;
};
