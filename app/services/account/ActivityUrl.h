#pragma once

#include "app/services/account/ZVUserManager.h"
#include "sdk/cloud/model/ZelvarActivity.h"

/// The page of an activity, with the user's state filled in. Any thread.
inline platform::Url urlOf(const ZelvarActivity& activity) {
  return ZVUserManager::webURLByAppendingUserState(activity.urlStr());
}
