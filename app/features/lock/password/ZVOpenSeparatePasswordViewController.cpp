#include "app/features/lock/password/ZVOpenSeparatePasswordViewController.h"

#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

using Manager = ZVSeparatePasswordManager;

ZVOpenSeparatePasswordViewController::ZVOpenSeparatePasswordViewController()
    : PasswordPage({.title = "开启独立密码",
                    .fields = {{"请输入密码", "密码"}, {"请再次输入", "确认密码"}}}) {}

void ZVOpenSeparatePasswordViewController::returnPressed(ui::TextField& pressed) {
  if (!pressed.text().isEmpty()) return PasswordPage::returnPressed(pressed);
  alertAndFocus("密码输入框为空", &pressed == &field(0) ? 0 : 1);
}

void ZVOpenSeparatePasswordViewController::confirmAction() {
  if (!hasValidNewPassword()) return;
  setBusy(true);
  // Holds the page: the user hears of the outcome also after leaving it.
  Manager::sharedManager()->pwdAdd(
      Manager::digestOf(field().text()),
      [self = ui::strong(this)](const platform::Error& error) { self->didAdd(error); });
}

void ZVOpenSeparatePasswordViewController::didAdd(const platform::Error& error) {
  setBusy(false);
  view()->endEditing();
  if (error) {
    return ZVMessageTip::error(error.code == Manager::kAlreadySet
                                   ? "您已在其它端设置过独立密码"
                                   : cloudErrorDesc(error, "独立密码开启失败"));
  }
  ui::pop(*this);
  ZVNotification::postNotificationName(kSeparatePasswordOpenSuccess, nullptr);
}
