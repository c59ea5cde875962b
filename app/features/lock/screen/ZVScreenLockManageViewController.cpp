#include "app/features/lock/screen/ZVScreenLockManageViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/screen/ZVFingerprintLockViewController.h"
#include "app/features/lock/screen/ZVModifyScreenLockViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/controls/Switch.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/pages/Steps.h"

namespace {

constexpr double kRevealSeconds = 0.3;

ui::ViewPtr makeFingerprintSwitch() {
  const auto toggle = std::make_shared<ui::Switch>();
  toggle->setTintColor(colors::button);
  toggle->setOn(ZVFingerprintLockViewController::isOpenFingerprintLock());
  toggle->on(ui::ControlEvent::valueChanged, [](ui::Control& changed) {
    ZVFingerprintLockViewController::setOpenFingerprintLockOn(
        static_cast<ui::Switch&>(changed).isOn());
  });
  return toggle;
}

}  // namespace

ZVScreenLockManageViewController::ZVScreenLockManageViewController()
    : MenuPage("屏幕锁"), check_(lock::PinCheck::Door::management, *this, lock::signOut) {}

void ZVScreenLockManageViewController::viewDidLoad() {
  MenuPage::viewDidLoad();
  observer_.observe(kScreenLockIsModifySuccess,
                    [](const auto&) { ZVMessageTip::success("密码修改成功"); });
  gate_ = lock::PinEntryView::addTo(
      *view(), {.prompt = "请输入密码",
                .dotsGap = 10,
                .bottomRoom = 36,
                .completed = weakly([this](const QString& pin) { verifyTheOriginalPassword(pin); }),
                .cancelled = weakly([this] { ui::pop(*this); }),
                .forgotten = weakly([this] { lock::askToGiveUpPin(*this, lock::signOut); })});
  gate_->setBackgroundColor(view()->backgroundColor());
}

void ZVScreenLockManageViewController::viewDidAppear(bool) {
  if (gate_->parent()) check_.refuseIfExhausted(*gate_);
}

std::vector<lock::MenuPage::Row> ZVScreenLockManageViewController::makeRows() {
  std::vector<Row> rows{
      {"修改屏幕锁", [this] { ui::push<ZVModifyScreenLockViewController>(*this); }},
      {"关闭屏幕锁",
       [this] {
         ui::Question{.title = "是否需要关闭屏幕锁"}.ask(weakly([this] { closeScreenLock(); }),
                                                         this);
       }},
  };
  if (ZVFingerprintLockViewController::isSupportFingerprintLock()) {
    rows.push_back({.text = "指纹锁", .accessory = makeFingerprintSwitch()});
  }
  return rows;
}

void ZVScreenLockManageViewController::verifyTheOriginalPassword(const QString& pin) {
  if (!check_.accepts(pin, *gate_)) return;
  lock::resetManagementCounts();
  gate_->hideForgetButton();
  calls_.later("reveal", kRevealSeconds, [this] { gate_->removeFromParent(); });
}

void ZVScreenLockManageViewController::closeScreenLock() {
  lock::removePin();
  ZVNotification::postNotificationName(kScreenLockIsCloseSuccess, nullptr);
  ui::pop(*this);
}
