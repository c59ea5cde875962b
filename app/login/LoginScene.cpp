#include "app/login/LoginScene.h"

#include "app/account/ZVLoginManager.h"
#include "app/login/LoginViewController.h"
#include "app/login/QuickLoginViewController.h"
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
