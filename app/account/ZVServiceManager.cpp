#include "app/account/ZVServiceManager.h"

#include <ranges>

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"

const std::shared_ptr<ZVServiceManager>& ZVServiceManager::sharedInstance() {
  return base::shared<ZVServiceManager>();
}

void ZVServiceManager::willLogin() {
  doorClosed_ = false;
  for (const auto& service : services_) service->willLogin();
}

void ZVServiceManager::willLogout() {
  doorClosed_ = true;
  platform::NotificationCenter::shared()->post(kZVNotificationDoorClosed);
  for (const auto& service : services_ | std::views::reverse) service->willLogout();
}
