#include "app/testing/AccountSession.h"

#include "app/account/CloudSettingManager.h"
#include "app/account/ZVConfigManager.h"
#include "app/account/ZVUserManager.h"
#include "app/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace app::testing {

void AccountSession::start(const ZVServiceManager::Services& services) {
  ZVServiceManager::Services all{
      ZVConfigManager::sharedInstance(), CloudSettingManager::sharedManager(),
      ZVUserManager::sharedInstance(), ZVStatisticsReportManager::sharedInstance()};
  all.insert(all.end(), services.begin(), services.end());
  ZVServiceManager::sharedInstance()->setServices(std::move(all));

  observer_.observe(kLoginSuccessedNotification,
                    [](const auto&) { ZVServiceManager::sharedInstance()->willLogin(); });
  observer_.observe(kLogoutFinishedNotification, [](const auto&) {
    ZVServiceManager::sharedInstance()->willLogout();
    base::shared<ZelvarSDK>()->reset();
  });
  watch();
}

void AccountSession::watch() {
  observer_.observe(kLoginSuccessedNotification, [this](const auto&) { isOpen_ = true; });
  observer_.observe(kLogoutFinishedNotification, [this](const auto&) { isOpen_ = false; });
}

}  // namespace app::testing
