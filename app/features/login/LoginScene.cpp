#include "app/features/login/LoginScene.h"

#include "app/features/login/LoginViewController.h"
#include "app/features/login/QuickLoginViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "platform/ui/pages/NavigationController.h"

namespace login {

std::shared_ptr<ui::NavigationController> makeLoginScene() {
  if (ZVLoginManager::sharedInstance()->canKXLogin() || ZVLoginManager::canGabbloLogin()) {
    return std::make_shared<ui::NavigationController>(std::make_shared<QuickLoginViewController>());
  }
  return std::make_shared<ui::NavigationController>(
      std::make_shared<LoginViewController>("帐号登录"));
}

}  // namespace login
