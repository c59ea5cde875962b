#include "app/features/login/QuickLoginViewController.h"

#include "app/features/login/LoginControls.h"
#include "app/features/login/LoginViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Theme.h"

using namespace login;

namespace {

constexpr double kHeadingHeight = 154;
constexpr double kButtonGap = 25;

/// The gaps share the height that the controls leave free, in the proportions of the design.
double shareOfFreeHeight(double designed) {
  const double controls = kHeadingHeight + 2 * kControlHeight + kButtonGap + 20 + 30;
  return (ui::Screen::main().size().height() - controls) * designed / 696;
}

std::shared_ptr<ui::Button> partnerButton(const QString& title, const QString& background,
                                          std::function<void()> action) {
  auto button = std::make_shared<ui::Button>(title, [action](ui::Control&) { action(); });
  button->setFont(ui::systemFont(17));
  button->setTitleColor(Qt::white);
  button->setBackgroundImage(autoResizableImage(ui::Image::named(background)));
  return button;
}

}  // namespace

QuickLoginViewController::QuickLoginViewController() : LoginPage({}, Qt::white) {}

void QuickLoginViewController::viewDidLoad() {
  const auto logo = view()->add(pictureView("logo"));
  ui::Pin(logo).top(shareOfFreeHeight(226)).centerX().size({96, 96});
  const auto name = view()->add(centeredLabel("Zelvar", ui::mediumFont(26), ui::Theme::text));
  acrossPage(name).below(logo.get(), 14).height(44);

  const auto other =
      view()->add(linkButton("其它登录方式", weakly([this] { otherAccountLoginButtonPressed(); })));
  other->setFont(ui::systemFont(15));
  ui::Pin(other).bottom(30).centerX().height(20);

  const auto gabblo = view()->add(partnerButton("Gabblo登录", "login_btn_green_nor.png",
                                                weakly([this] { GabbloLoginButtonPressed(); })));
  gabblo->setHidden(!ZVLoginManager::canGabbloLogin());
  acrossPage(gabblo).above(other.get(), shareOfFreeHeight(152)).height(kControlHeight);

  const auto kx = view()->add(partnerButton("KX登录", "login_btn_blue_nor.png",
                                            weakly([this] { KXLoginButtonPressed(); })));
  acrossPage(kx).above(gabblo.get(), kButtonGap).height(kControlHeight);
}

void QuickLoginViewController::viewWillAppear(bool animated) {
  if (auto* navigation = navigationController()) navigation->setBarHidden(true, animated);
}

void QuickLoginViewController::viewDidAppear(bool) {
  ZVMessageTip::hide(true);
  observer_.removeAll();
  observer_.observe(kLoginFailedNotification, showLoginFailure);
  // At the first appearance, a running login is that of the link which has started the app.
  if (!std::exchange(hasAppeared_, true)) return;
  const auto& manager = ZVLoginManager::sharedInstance();
  if (manager->loginState() == ZVLoginState::loggingIn) manager->cancelLogin();
}

void QuickLoginViewController::viewWillDisappear(bool) {
  observer_.removeAll();
}

bool QuickLoginViewController::cancelRunningLogin() {
  if (!isLoginUnderWay()) return false;
  ZVLoginManager::sharedInstance()->cancelLogin();
  ZVMessageTip::hide(true);
  return true;
}

void QuickLoginViewController::KXLoginButtonPressed() {
  if (cancelRunningLogin()) return;
  const auto& manager = ZVLoginManager::sharedInstance();
  if (!manager->canKXLogin()) return otherAccountLoginButtonPressed();
  // The key for the answer has to be stored.
  if (!manager->kxLogin()) ZVMessageTip::error("手机空间不足，请清理空间后再登录");
}

void QuickLoginViewController::GabbloLoginButtonPressed() {
  if (!cancelRunningLogin() && ZVLoginManager::canGabbloLogin()) ZVLoginManager::gabbloLogin();
}

void QuickLoginViewController::otherAccountLoginButtonPressed() {
  ui::push<LoginViewController>(*this, "其它登录方式");
}
