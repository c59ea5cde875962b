#include "app/features/lock/screen/ScreenLock.h"

#include "app/common/files/Coding.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"

QString ZVScreenLockEncryptUtils::screenLockPwdEncrypt(const QString& pin) {
  return sha1Hash(QString(QString::number(ZVUserManager::sharedInstance()->uin()) + '_' + pin));
}

namespace lock {
namespace {

CloudSettingManager& settings() {
  return *CloudSettingManager::sharedManager();
}

}  // namespace

bool hasPin() {
  return !settings().screenLockStr().isNull();
}

bool isRightPin(const QString& pin) {
  return ZVScreenLockEncryptUtils::screenLockPwdEncrypt(pin) == settings().screenLockStr();
}

bool storePin(const QString& pin) {
  if (settings().setScreenLockStr(ZVScreenLockEncryptUtils::screenLockPwdEncrypt(pin))) return true;
  ZVMessageTip::error("屏幕锁保存失败，请重试");
  return false;
}

void removePin() {
  resetManagementCounts();
  settings().setScreenLockStr({});
}

void resetManagementCounts() {
  settings().setScreenLockModifyVerifyCount(0);
  settings().setScreenLockCloseVerifyCount(0);
}

void resetAllCounts() {
  settings().setScreenLockEnterAppVerifyCount(0);
  resetManagementCounts();
  settings().setScreenLockLimitReached(false);
}

void signOut() {
  settings().setScreenLockLimitReached(true);
  // Without the mark, only the PIN guards a login that a kill leaves standing.
  if (settings().screenLockLimitReached()) removePin();
  const auto& login = ZVLoginManager::sharedInstance();
  login->logoutWithTips();
  // That call is dropped while a forced logout waits for its alert, which the lock may cover.
  login->cancelLogin();
}

bool isSignOutDue() {
  return settings().screenLockLimitReached() && !hasPin();
}

}  // namespace lock
