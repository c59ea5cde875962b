#include "app/features/lock/screen/PinCheck.h"

#include "app/features/lock/Alerts.h"
#include "app/features/lock/screen/PinEntryView.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/Question.h"

namespace lock {
namespace {

constexpr int64_t kPinTries = 5;

}  // namespace

PinCheck::PinCheck(Door door, ui::ViewController& page, std::function<void()> signOut)
    : door_(door), page_(page), signOut_(std::move(signOut)) {}

int64_t PinCheck::storedCount() const {
  return door_ == Door::entry
             ? CloudSettingManager::sharedManager()->screenLockEnterAppVerifyCount()
             : CloudSettingManager::sharedManager()->screenLockModifyVerifyCount();
}

bool PinCheck::storeCount(int64_t count) const {
  return door_ == Door::entry
             ? CloudSettingManager::sharedManager()->setScreenLockEnterAppVerifyCount(count)
             : CloudSettingManager::sharedManager()->setScreenLockModifyVerifyCount(count);
}

bool PinCheck::accepts(const QString& pin, PinEntryView& entry) {
  if (refuseIfExhausted(entry)) return false;
  const int64_t tries = storedCount() + 1;
  if (!storeCount(tries)) {
    entry.reopen();
    ZVMessageTip::error("手机空间不足，暂时无法验证密码，请清理空间");
    return false;
  }
  if (isRightPin(pin)) return true;
  showFailure(entry, kPinTries - tries);
  return false;
}

void PinCheck::showFailure(PinEntryView& entry, int64_t triesLeft) {
  entry.showFailure();
  if (triesLeft == 0) {
    CloudSettingManager::sharedManager()->setScreenLockLimitReached(
        true);  // at the other door, too
    refuseIfExhausted(entry);
    return;
  }
  entry.reopen();
  if (triesLeft > 1) {
    ZVMessageTip::warnning(QString("密码错误,您还可以尝试%1次").arg(triesLeft));
  } else {
    ZVMessageTip::hide(false);
    showAlert(page_, "您还可以尝试最后一次解锁,若依然错误，将退出登录");
  }
}

bool PinCheck::refuseIfExhausted(PinEntryView& entry) {
  if (storedCount() < kPinTries && !CloudSettingManager::sharedManager()->screenLockLimitReached())
    return false;
  entry.block();
  if (const auto shown = finalAlert_.lock(); shown && shown->isOpen()) return true;
  const auto alert =
      ui::Alert::make(door_ == Door::entry ? "您已输入错误密码5次,将退出登录并废除原来的密码锁"
                                           : "您已输入错误密码5次，将退出登录");
  alert->addCancel("确定", signOut_);
  alert->show(&page_);
  finalAlert_ = alert;
  return true;
}

void askToGiveUpPin(ui::ViewController& page, std::function<void()> confirmed) {
  ui::Question{.title = "点击继续将退出登录并废除原来的密码锁,是否继续", .button = "继续"}.ask(
      std::move(confirmed), &page);
}

}  // namespace lock
