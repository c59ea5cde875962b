#include "app/features/lock/screen/ZVModifyScreenLockViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/lock/screen/PinCheck.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Steps.h"

namespace {

constexpr auto kNewPinPrompt = "请输入新密码";

}  // namespace

ZVModifyScreenLockViewController::ZVModifyScreenLockViewController() {
  setTitle("修改屏幕锁");
  setReachesUnderBars(false);
}

void ZVModifyScreenLockViewController::viewDidLoad() {
  ZVSettingBaseViewController::viewDidLoad();
  entry_ = lock::PinEntryView::addTo(
      *view(), {.prompt = kNewPinPrompt,
                .bottomRoom = 16,
                .completed = weakly([this](const QString& pin) { take(pin); }),
                .cancelled = weakly([this] { ui::pop(*this); }),
                .forgotten = weakly([this] { lock::askToGiveUpPin(*this, lock::signOut); })});
}

void ZVModifyScreenLockViewController::take(const QString& pin) {
  switch (newPin_.take(pin)) {
    case lock::NewPin::Result::needsRepeat:
      ZVMessageTip::hide(true);  // that the last two were different
      return entry_->reopen("请再次输入新密码");
    case lock::NewPin::Result::confirmed:
      return replace(pin);
    case lock::NewPin::Result::mismatch:
      entry_->showFailure();
      ZVMessageTip::warnning("密码输入不一致 ，请重新输入");
      return entry_->reopen(kNewPinPrompt);
  }
}

void ZVModifyScreenLockViewController::replace(const QString& pin) {
  if (!lock::storePin(pin)) return entry_->reopen(kNewPinPrompt);
  ui::pop(*this);
  ZVNotification::postNotificationName(kScreenLockIsModifySuccess, nullptr);
}
