#pragma once

#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVServiceManager.h"

namespace app::testing {

/// What the shell does for the account, in a phone that shows single screens: it
/// tells the per-user services of each login and logout. One for each process; on main.
class AccountSession {
 public:
  /// The services join behind the account's own.
  void start(const ZVServiceManager::Services& services);
  /// Only keeps isOpen(), where a real shell tells the services.
  void watch();
  /// The services have been told of a login, and of no logout since.
  bool isOpen() const { return isOpen_; }

 private:
  bool isOpen_ = false;
  platform::Observer observer_;
};

}  // namespace app::testing
