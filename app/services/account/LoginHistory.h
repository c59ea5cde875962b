#pragma once

#include <mutex>
#include <optional>

#include "sdk/cloud/model/ModelTypes.h"

/// The records of the accounts that have signed in on this phone, the newest first. Read from their
/// file on first use and written with each change. Any thread.
class LoginHistory {
 public:
  ZelvarUserList users();
  /// Takes the place of the account's older record. A record without a number is ignored.
  void add(const ZelvarUserPtr& user);
  void remove(const ZelvarUserPtr& user);

 private:
  /// With the lock held.
  ZelvarUserList& loaded();

  std::mutex mutex_;
  std::optional<ZelvarUserList> users_;
};
