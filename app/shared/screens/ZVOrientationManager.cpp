#include "app/shared/screens/ZVOrientationManager.h"

#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/DeviceFacts.h"

using platform::DeviceFacts;
using platform::NotificationCenter;

std::shared_ptr<ZVOrientationManager> ZVOrientationManager::sharedInstance() {
  return DeviceFacts::current().isPad ? base::shared<ZVOrientationManager>() : nullptr;
}

ZVOrientationManager::ZVOrientationManager()
    : currentOrientation_(DeviceFacts::current().orientation) {
  observer_.observe(platform::kDeviceFactsChanged, [this](const auto&) { orientationChanged(); });
}

void ZVOrientationManager::orientationChanged() {
  constexpr int kLastUpright = 4;  // above it the pad lies on its back or its face
  const int orientation = DeviceFacts::current().orientation;
  if (orientation > kLastUpright || orientation == currentOrientation_) return;
  currentOrientation_ = orientation;
  NotificationCenter::shared()->postLater(kZVOrientationChangedNotification);
}
