#pragma once

#include <memory>

#include "platform/foundation/NotificationCenter.h"

class QelUniversalSDK;

/// Tells the link's core when the app moves between foreground and background, when the network
/// changes, and when somebody uses the phone. Hears on main.
class QelNotificationObserver {
 public:
  explicit QelNotificationObserver(const std::shared_ptr<QelUniversalSDK>& core);

 private:
  platform::Observer observer_;
};
