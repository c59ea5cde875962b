#include "app/features/lock/password/LoginSeparatePasswordViewController.h"

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/lock/Alerts.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/pages/NavigationController.h"

namespace {

using Manager = ZVSeparatePasswordManager;

constexpr int kTries = 3;
constexpr auto kPrompt = "请输入独立密码";

}  // namespace

LoginSeparatePasswordViewController::LoginSeparatePasswordViewController(
    std::function<void()> completion)
    : PasswordPage({.title = "输入独立密码", .fields = {{kPrompt}}, .hasForgetButton = true}),
      completion_(std::move(completion)) {}

void LoginSeparatePasswordViewController::viewDidLoad() {
  PasswordPage::viewDidLoad();
  ui::Pin(button().add(loadingView_)).right(12).centerY();
}

void LoginSeparatePasswordViewController::viewWillAppear(bool animated) {
  navigationController()->setBarHidden(false, animated);
}

void LoginSeparatePasswordViewController::viewDidDisappear(bool) {
  // A login page that is returned to cancels the login. An automatic login has none below.
  const auto& login = ZVLoginManager::sharedInstance();
  const bool isWaiting = login->loginState() == ZVLoginState::loggingIn;
  if (isMovingFromParent() && isWaiting && !login->inLoginScene()) login->logoutWithTips();
}

void LoginSeparatePasswordViewController::confirmAction() {
  if (field().text().isEmpty()) return alertAndFocus(kPrompt);
  if (!CloudNetworkUtils::isNetworkEnable()) return ZVMessageTip::error("网络无连接");
  setBusy(true);
  Manager::sharedManager()->pwdVerifyLogin(
      Manager::digestOf(field().text()),
      weakly([this](const platform::Error& error) { didVerify(error); }));
}

void LoginSeparatePasswordViewController::didVerify(const platform::Error& error) {
  if (Manager::isWrongPassword(error)) return unlessOff([=, this] { countWrongPassword(error); });
  setBusy(false);
  error ? showFailure(error) : completion_();
}

void LoginSeparatePasswordViewController::countWrongPassword(const platform::Error& error) {
  if (++inputCount_ < kTries) return refusePassword(cloudErrorDesc(error));
  view()->endEditing();
  lock::showFinalAlert(*this, "您已输入错误密码3次，将退出登录",
                       [] { ZVLoginManager::sharedInstance()->logoutWithTips(); });
}
