#include "app/features/lock/screen/ZVFingerprintLockViewController.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "platform/desk/FingerprintPrompt.h"

namespace {

using Outcome = desk::FingerprintPrompt::Outcome;
using Result = ZVFingerprintLockDelegate::Result;

constexpr auto kSwitchKey = "USER_FINGERPRINT_LOCK_IS_OPEN";

Result resultOf(Outcome outcome) {
  if (outcome == Outcome::accepted) return Result::accepted;
  if (outcome == Outcome::systemCancel) return Result::interrupted;
  const bool hasLeft = outcome == Outcome::userCancel || outcome == Outcome::userFallback;
  return hasLeft ? Result::left : Result::failed;
}

}  // namespace

bool ZVFingerprintLockViewController::isSupportFingerprintLock() {
  return desk::FingerprintPrompt::isAvailable();
}

bool ZVFingerprintLockViewController::isOpenFingerprintLock() {
  return CloudUserDefaultsUtils::boolForUserKey(kSwitchKey);
}

void ZVFingerprintLockViewController::setOpenFingerprintLockOn(bool on) {
  CloudUserDefaultsUtils::setUserBool(on, kSwitchKey);
}

std::shared_ptr<desk::FingerprintPrompt> ZVFingerprintLockViewController::showFingerpointAlert(
    ui::Weak<ZVFingerprintLockDelegate> delegate) {
  const auto reply = [delegate](Outcome outcome) {
    if (const auto receiver = delegate.lock()) {
      receiver->didFinishedFingerprintUnlock(resultOf(outcome));
    }
  };
  return desk::FingerprintPrompt::show("请将手指放在 HOME 键上进行解锁", "  直接输入密码  ", reply);
}
