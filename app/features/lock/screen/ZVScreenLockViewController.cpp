#include "app/features/lock/screen/ZVScreenLockViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/screen/ZVFingerprintLockViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Steps.h"

namespace {

constexpr auto kPinPrompt = "请输入密码";

}  // namespace

ZVScreenLockViewController::ZVScreenLockViewController() {
  setTitle("设置屏幕锁");
  setReachesUnderBars(false);
}

void ZVScreenLockViewController::viewDidLoad() {
  ZVSettingBaseViewController::viewDidLoad();
  entry_ = lock::PinEntryView::addTo(
      *view(), {.prompt = kPinPrompt,
                .rowSpace = 18,
                .completed = weakly([this](const QString& pin) { take(pin); }),
                .cancelled = weakly([this] { ui::pop(*this); })});
}

void ZVScreenLockViewController::take(const QString& pin) {
  switch (newPin_.take(pin)) {
    case lock::NewPin::Result::needsRepeat:
      ZVMessageTip::hide(true);  // that the last two were different
      return entry_->reopen("请再次输入密码");
    case lock::NewPin::Result::confirmed:
      return turnOn(pin);
    case lock::NewPin::Result::mismatch:
      ZVMessageTip::error("密码输入不一致,请重新输入");
      return entry_->reopen(kPinPrompt);
  }
}

void ZVScreenLockViewController::turnOn(const QString& pin) {
  if (!lock::storePin(pin)) return entry_->reopen(kPinPrompt);
  if (ZVFingerprintLockViewController::isSupportFingerprintLock()) {
    offerFingerprint();  // says that the lock works, and a message would cover it
  } else {
    ZVMessageTip::success("屏幕锁已开启");
    ui::pop(*this);
  }
  ZVNotification::postNotificationName(kScreenLockIsOpenSuccess, nullptr);
}

void ZVScreenLockViewController::offerFingerprint() {
  const auto alert = ui::Alert::make("现在你可以直接使用指纹锁啦~", "开启Zelvar指纹锁");
  alert->addCancel("否");
  const int yes = alert->addButton("是");
  alert->setGone(weakly([this, yes](int index) { openFingerpoint(index == yes); }));
  alert->show(this);
}

void ZVScreenLockViewController::openFingerpoint(bool on) {
  ZVFingerprintLockViewController::setOpenFingerprintLockOn(on);
  ui::pop(*this);
}
