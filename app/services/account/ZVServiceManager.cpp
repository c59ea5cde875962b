#include "app/services/account/ZVServiceManager.h"

#include <ranges>

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/patch/runtime/Stubs.h"

const std::shared_ptr<ZVServiceManager>& ZVServiceManager::sharedInstance() {
  return base::shared<ZVServiceManager>();
}

void ZVServiceManager::willLogin() {
  doorClosed_ = false;
  for (const auto& service : services_)
    patch::send<&ZVServiceProtocol::willLogin>(*service, [&] { return service; });
}

void ZVServiceManager::willLogout() {
  doorClosed_ = true;
  platform::NotificationCenter::shared()->post(kZVNotificationDoorClosed);
  for (const auto& service : services_ | std::views::reverse)
    patch::send<&ZVServiceProtocol::willLogout>(*service, [&] { return service; });
}
