#include "app/features/lock/password/ZVCloseSeparatePasswordViewController.h"

#include "app/common/ZVNotification.h"
#include "app/features/lock/SecuritySettingTableViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

ZVCloseSeparatePasswordViewController::ZVCloseSeparatePasswordViewController()
    : CurrentPasswordPage(
          {.title = "关闭独立密码", .fields = {{"请输入独立密码"}}, .hasForgetButton = true},
          ZVSeparatePasswordManager::Counter::close) {}

void ZVCloseSeparatePasswordViewController::verified(const QByteArray& digest) {
  ZVSeparatePasswordManager::sharedManager()->pwdDelete(
      digest, true,
      [self = ui::strong(this)](const platform::Error& error) { self->didDelete(error); });
}

void ZVCloseSeparatePasswordViewController::didDelete(const platform::Error& error) {
  setBusy(false);
  if (error) return ZVMessageTip::warnning("独立密码关闭失败");
  ui::popTo<SecuritySettingTableViewController>(*this);
  ZVNotification::postNotificationName(kSeparatePasswordCloseSuccess, nullptr);
}
