#include "app/testing/AccountSession.h"

#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace app::testing {

void AccountSession::start(const ZVServiceManager::Services& services) {
  ZVServiceManager::Services all{
      ZVConfigManager::sharedInstance(), CloudSettingManager::sharedManager(),
      ZVUserManager::sharedInstance(), ZVStatisticsReportManager::sharedInstance()};
  all.insert(all.end(), services.begin(), services.end());
  ZVServiceManager::sharedInstance()->setServices(std::move(all));

  observer_.observe(kLoginSuccessedNotification, [this](const auto&) {
    ZVServiceManager::sharedInstance()->willLogin();
    isOpen_ = true;
  });
  observer_.observe(kLogoutFinishedNotification, [this](const auto&) {
    ZVServiceManager::sharedInstance()->willLogout();
    base::shared<ZelvarSDK>()->reset();
    isOpen_ = false;
  });
}

void AccountSession::watch() {
  // In a later pass: the shell observes after us, and a service may wait.
  const auto setOpen = [this](bool isOpen) {
    return
        [=, this](const auto&) { platform::Queue::main().async([=, this] { isOpen_ = isOpen; }); };
  };
  observer_.observe(kLoginSuccessedNotification, setOpen(true));
  observer_.observe(kLogoutFinishedNotification, setOpen(false));
}

}  // namespace app::testing
