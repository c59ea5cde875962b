#include "app/features/lock/password/ZVModifySeparatePasswordSecondViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/features/lock/password/ZVSeparatePasswordSettingViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

ZVModifySeparatePasswordSecondViewController::ZVModifySeparatePasswordSecondViewController(
    QByteArray pwdMd5Old)
    : PasswordPage({.title = "修改独立密码", .fields = {{"密码"}, {"确认密码"}}}),
      pwdMd5Old_(std::move(pwdMd5Old)) {}

void ZVModifySeparatePasswordSecondViewController::confirmAction() {
  if (!hasValidNewPassword()) return;
  setBusy(true);
  // Holds the page: the user hears of the outcome also after leaving it.
  ZVSeparatePasswordManager::sharedManager()->pwdModify(
      pwdMd5Old_, ZVSeparatePasswordManager::digestOf(field().text()),
      [self = ui::strong(this)](const platform::Error& error) { self->didModify(error); });
}

void ZVModifySeparatePasswordSecondViewController::didModify(const platform::Error& error) {
  setBusy(false);
  view()->endEditing();
  if (error) return ZVMessageTip::error("独立密码修改失败");
  ui::popTo<ZVSeparatePasswordSettingViewController>(*this);
  ZVNotification::postNotificationName(kSeparatePasswordModifySuccess, nullptr);
}
