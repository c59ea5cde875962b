#include "app/features/lock/password/ZVForgetSeparatePasswordViewController.h"

#include "app/common/text/Links.h"
#include "app/services/account/ZVUserManager.h"
#include "platform/foundation/Deployment.h"
#include "sdk/cloud/model/ZelvarUser.h"

platform::Url ZVForgetSeparatePasswordViewController::getURL() {
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  if (user && !user->pwdForgetUrl().isEmpty()) return URLWithUTF8String(user->pwdForgetUrl());
  return URLWithUTF8String(platform::deploymentText("password.forget-url"));
}
