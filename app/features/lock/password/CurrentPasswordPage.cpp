#include "app/features/lock/password/CurrentPasswordPage.h"

#include "app/common/ZVNotification.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/lock/Alerts.h"
#include "app/features/lock/SecuritySettingTableViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

namespace lock {
namespace {

using Manager = ZVSeparatePasswordManager;

/// By the number of wrong passwords before.
constexpr const char* kWarnings[] = {
    "密码错误",
    "已输入错误密码2次,您还可以尝试最后一次,若依然错误,将退出登录",
};

}  // namespace

CurrentPasswordPage::CurrentPasswordPage(Form form, Manager::Counter counter)
    : PasswordPage(std::move(form)), counter_(counter) {}

void CurrentPasswordPage::confirmAction() {
  if (field().text().isEmpty()) return alertAndFocus("请输入原独立密码");
  if (!CloudNetworkUtils::isNetworkEnable()) return ZVMessageTip::warnning("网络无连接");
  setBusy(true);
  const QByteArray digest = Manager::digestOf(field().text());
  const auto judged = [this, digest](const platform::Error& error) {
    if (!error) return verified(digest);
    if (Manager::isWrongPassword(error)) return unlessOff([this] { countWrongPassword(); });
    setBusy(false);
    showFailure(error);
  };
  Manager::sharedManager()->pwdVerify(digest, weakly(judged));
}

void CurrentPasswordPage::passwordIsOff() {
  ui::popTo<SecuritySettingTableViewController>(*this);
  ZVNotification::postNotificationName(kSeparatePasswordCloseSuccess, nullptr);
}

void CurrentPasswordPage::countWrongPassword() {
  const int64_t count = std::max<int64_t>(Manager::wrongCount(counter_), 0);
  if (count < std::ssize(kWarnings)) {
    Manager::setWrongCount(counter_, count + 1);
    return refusePassword(kWarnings[count]);
  }
  view()->endEditing();
  showFinalAlert(*this, "已输入错误密码3次,将重新登录", [] {
    Manager::resetWrongCounts();
    ZVLoginManager::sharedInstance()->logoutWithTips();
  });
}

}  // namespace lock
