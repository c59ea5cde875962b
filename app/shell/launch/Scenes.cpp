#include "app/shell/launch/Scenes.h"

#include "app/routes/Routes.h"
#include "app/routes/SeparatePassword.h"
#include "app/shared/share/partners/KXSharing.h"
#include "app/shell/Features.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/splash/LaunchPage.h"
#include "app/shell/tabs/MainFrameViewController.h"
#include "platform/events/Application.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/analytics/TallyoBaseInterface.h"
#include "sdk/crash/CrashReporter.h"
#include "sdk/login/engine/AuthexAlert.h"

namespace shell {
namespace {

/// Crash reports need a number.
const QString kNobody = QStringLiteral("10000");

ui::NavigationController* stackOf(const ui::Window& window) {
  return dynamic_cast<ui::NavigationController*>(window.rootController().get());
}

/// What the login server has to tell the user.
void showLoginTip(const platform::Notification& tip) {
  const auto alert =
      ui::Alert::make(tip.value("title").toString(), tip.value("message").toString());
  const platform::Url link(tip.value("url").toString());
  alert->addButton(tip.value("button").toString(), ui::AlertButton::normal, [link] {
    if (link.scheme().startsWith("http")) platform::Application::shared()->urlOpener().open(link);
  });
  alert->show();
}

}  // namespace

Scenes::Scenes(ui::Window& window) : window_(window) {
  // In a stack, so that an automatic login can push the page of the separate password.
  window_.setRootController(
      std::make_shared<ui::NavigationController>(std::make_shared<LaunchPage>()));
  window_.makeKeyAndVisible();
}

void Scenes::doAutoLogin() {
  observer_.observe(kLoginSuccessedNotification,
                    [this](const auto& notification) { loginSuccessedNotification(notification); });
  observer_.observe(kLogoutFinishedNotification,
                    [this](const auto&) { logoutFinishedNotification(); });
  observer_.observe(kAuthexShowAlert, showLoginTip);
  // An automatic login that fails after it has begun must not leave the launch page standing.
  observer_.observe(kLoginFailedNotification, [this](const auto&) {
    const auto& login = ZVLoginManager::sharedInstance();
    if (!login->inLoginScene() && stackOf(window_)) doLogin();
  });

  ZVLoginManager::sharedInstance()->setDelegate(weak_from_this());
  ZVLoginManager::sharedInstance()->autoLogin([self = shared_from_this()](bool resumed) {
    if (!resumed) self->doLogin();
  });
}

void Scenes::loginSuccessedNotification(const platform::Notification& notification) {
  const QString userId = notification.value(loginKey(QelLoginInfoType::Uid)).toString();
  CrashReporter::sharedInstance()->setUserId(userId);
  TallyoBaseInterface::setUserId(userId);
  ZVServiceManager::sharedInstance()->willLogin();
  doMain();
}

void Scenes::logoutFinishedNotification() {
  ZVServiceManager::sharedInstance()->willLogout();
  // Else what the login page reports carries the last user's number, also past a reset.
  TallyoBaseInterface::setUserId({});
  CrashReporter::sharedInstance()->setUserId(kNobody);
  doLogin();
}

void Scenes::doLogin() {
  const auto& login = ZVLoginManager::sharedInstance();
  if (!login->inLoginScene()) {
    login->setInLoginScene(true);
    partners::kx::closePages();  // they lie in windows of their own
    window_.setRootController(features().loginScene());
  } else if (auto* const stack = stackOf(window_)) {
    stack->popToRoot(false);
  }
  ZVLaunchingManager::sharedInstance()->loginVcWillAppear();
}

void Scenes::doMain() {
  ZVLoginManager::sharedInstance()->setInLoginScene(false);
  window_.setRootController(std::make_shared<MainFrameViewController>());
  ZVLaunchingManager::sharedInstance()->mainVcWillAppear();
}

void Scenes::doSeparatePwdVerification(std::function<void()> completion) {
  auto* const stack = stackOf(window_);
  if (!stack) return ZVLoginManager::sharedInstance()->cancelLogin();
  routes::open(*stack->topPage(), route::SeparatePassword{std::move(completion)});
}

}  // namespace shell
