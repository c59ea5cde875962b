#pragma once

#include "sdk/login/store/AuthexUserInfo.h"
#include "sdk/login/store/tickets/MemAppidSigManager.h"

/// One user and all their tickets. A value, cheap to copy.
struct MemUserAppidSig : platform::Record {
  AuthexUserInfo userInfo;
  MemAppidSigManager userSigList;

  uint32_t userUin() const { return userInfo.dwUserUin; }
  std::optional<MemSig> sigByAppid(uint32_t appid, const QString& name) const {
    return userSigList.memSigByAppid(appid, name);
  }
  /// By the lifetime that came with the appid's "TGT".
  bool hasExpireByAppid(uint32_t appid, uint32_t hostLifetime) const;
  /// By the validity, in seconds, that the server has stated for a type of ticket.
  bool hasExpireBySigType(uint32_t validity, uint32_t appid) const;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
