#pragma once

#include "platform/foundation/NotificationCenter.h"

/// Posts notifications so that their observers always run on the main thread: before the call
/// returns when made there, else later, in the order of the posts.
class ZVNotification {
 public:
  static void postNotificationName(const QString& name, const platform::Subject& object,
                                   const platform::UserInfo& userInfo = {}) {
    platform::NotificationCenter::shared()->postOnMain(name, object, userInfo);
  }
};
