#include "app/features/lock/password/ZVSeparatePasswordSettingViewController.h"

#include "app/common/NotificationNames.h"
#include "app/features/lock/password/ZVCloseSeparatePasswordViewController.h"
#include "app/features/lock/password/ZVModifySeparatePasswordFirstViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

ZVSeparatePasswordSettingViewController::ZVSeparatePasswordSettingViewController()
    : MenuPage("独立密码管理") {
  observer_.observe(kSeparatePasswordModifySuccess,
                    [](const auto&) { ZVMessageTip::success("独立密码修改成功"); });
}

std::vector<lock::MenuPage::Row> ZVSeparatePasswordSettingViewController::makeRows() {
  return {
      {"修改独立密码", [this] { ui::push<ZVModifySeparatePasswordFirstViewController>(*this); }},
      {"关闭独立密码", [this] { ui::push<ZVCloseSeparatePasswordViewController>(*this); }},
  };
}
