#pragma once

#include <deque>

#include "sdk/login/facade/core/UserLoginProcess.h"

/// The sessions of one facade: the default one with the tag 0, and a pool with the tags 10, 20 ...
/// that grows as needed. On the login queue.
class UserLoginProcessManager {
 public:
  explicit UserLoginProcessManager(LoginContext& context);

  UserLoginProcess& defaultUserLoginProcess() { return sessions_.front(); }
  /// The last idle one of the pool, else a new one.
  UserLoginProcess& emptyUserLoginProcess();
  /// Null when there is none.
  UserLoginProcess* userLoginProcessByTag(int64_t tag);
  UserLoginProcess* find(const std::function<bool(const UserLoginProcess&)>& fits);

 private:
  LoginContext& context_;
  std::deque<UserLoginProcess> sessions_;  // they never move
};
