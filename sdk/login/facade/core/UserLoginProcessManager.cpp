#include "sdk/login/facade/core/UserLoginProcessManager.h"

#include <algorithm>

#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr int64_t kTagStep = 10;

}  // namespace

UserLoginProcessManager::UserLoginProcessManager(LoginContext& context) : context_(context) {
  authexInfo("UserLoginProcessManager init");
  sessions_.emplace_back(context_, 0);
}

UserLoginProcess& UserLoginProcessManager::emptyUserLoginProcess() {
  UserLoginProcess* const idle =
      find([](const UserLoginProcess& session) { return session.tag() != 0 && session.isIdle(); });
  return idle ? *idle : sessions_.emplace_back(context_, sessions_.back().tag() + kTagStep);
}

UserLoginProcess* UserLoginProcessManager::userLoginProcessByTag(int64_t tag) {
  return find([tag](const UserLoginProcess& session) { return session.tag() == tag; });
}

UserLoginProcess* UserLoginProcessManager::find(
    const std::function<bool(const UserLoginProcess&)>& fits) {
  const auto found = std::find_if(sessions_.rbegin(), sessions_.rend(), fits);
  return found == sessions_.rend() ? nullptr : &*found;
}
