#include "app/services/account/LoginHistory.h"

#include "app/common/files/ZVFileManager.h"
#include "sdk/cloud/model/ZelvarUser.h"

ZelvarUserList& LoginHistory::loaded() {
  if (!users_) users_ = ZVFileManager::loginHistory<ZelvarUser>();
  return *users_;
}

ZelvarUserList LoginHistory::users() {
  const std::lock_guard lock(mutex_);
  return loaded();
}

void LoginHistory::add(const ZelvarUserPtr& user) {
  if (!user || user->uin() == 0) return;
  const std::lock_guard lock(mutex_);
  loaded().removeIf([&](const ZelvarUserPtr& each) { return each->uin() == user->uin(); });
  users_->prepend(user);
  ZVFileManager::storageLoginHistory(*users_);
}

void LoginHistory::remove(const ZelvarUserPtr& user) {
  const std::lock_guard lock(mutex_);
  if (loaded().removeAll(user) > 0) ZVFileManager::storageLoginHistory(*users_);
}
