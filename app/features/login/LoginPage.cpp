#include "app/features/login/LoginPage.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"

namespace login {
namespace {

constexpr double kMomentSeconds = 0.5;

}  // namespace

LoginPage::LoginPage(const QString& title, const QColor& background) : background_(background) {
  setTitle(title);
  setReachesUnderBars(false);
  navigationItem()->setBackTitle("");
}

ui::ViewPtr LoginPage::makeView() {
  auto view = ViewController::makeView();
  view->setBackgroundColor(background_);
  return view;
}

void LoginPage::viewWillAppear(bool animated) {
  if (auto* navigation = navigationController()) navigation->setBarHidden(false, animated);
}

void LoginPage::viewWillDisappear(bool) {
  endWaiting();
  view()->endEditing();
}

void LoginPage::touchesEnded(const ui::Touch&) {
  view()->endEditing();
}

std::shared_ptr<ui::BarItem> LoginPage::addDoneButton(const QString& title,
                                                      std::function<void()> action) {
  auto item = ui::BarItem::text(title, weakly([action](ui::BarItem&) { action(); }));
  item->setBold(true);
  item->setEnabled(false);
  navigationItem()->setRightItem(item);
  return item;
}

void LoginPage::beginWaiting() {
  if (ui::isOnTop(*this)) waiting_.once(kMomentSeconds, [this] { loadingTip_.show(); });
}

void LoginPage::endWaiting() {
  waiting_.cancel();
  loadingTip_.hide();
}

bool LoginPage::isLoginUnderWay() {
  const ZVLoginState state = ZVLoginManager::sharedInstance()->loginState();
  return state == ZVLoginState::loggingIn || state == ZVLoginState::loggedIn;
}

bool LoginPage::checkNetwork() {
  if (CloudNetworkUtils::isNetworkEnable()) return true;
  ZVMessageTip::tip("网络未连接，请检查网络后再试");
  return false;
}

void LoginPage::showLoginFailure(const platform::Notification& failure) {
  const auto error = failure.value(kZVErrorKey).value<platform::Error>();
  platform::logDebug(kModuleAccount,
                     "[Enter]loginFailedNotification, userInfo = " + platform::describe(error));
  const QString reason = cloudErrorDesc(error);
  ZVMessageTip::error(reason.isEmpty() ? "登录失败" : reason);
}

}  // namespace login
