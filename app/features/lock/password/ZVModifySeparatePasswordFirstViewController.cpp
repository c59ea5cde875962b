#include "app/features/lock/password/ZVModifySeparatePasswordFirstViewController.h"

#include "app/features/lock/password/ZVModifySeparatePasswordSecondViewController.h"
#include "platform/ui/pages/Steps.h"

ZVModifySeparatePasswordFirstViewController::ZVModifySeparatePasswordFirstViewController()
    : CurrentPasswordPage({.title = "修改独立密码",
                           .fields = {{"请输入原独立密码"}},
                           .button = "下一步",
                           .hasForgetButton = true},
                          ZVSeparatePasswordManager::Counter::modify) {}

void ZVModifySeparatePasswordFirstViewController::verified(const QByteArray& digest) {
  setBusy(false);
  ui::push<ZVModifySeparatePasswordSecondViewController>(*this, digest);
}
