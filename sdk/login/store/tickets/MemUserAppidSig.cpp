#include "sdk/login/store/tickets/MemUserAppidSig.h"

#include "base/Clock.h"
#include "sdk/login/store/RecordValues.h"
#include "sdk/login/store/log/AuthexLog.h"

using platform::field;

bool MemUserAppidSig::hasExpireByAppid(uint32_t appid, uint32_t hostLifetime) const {
  return base::clock().wallSeconds() >= userSigList.expireTimeByAppid(appid, hostLifetime);
}

bool MemUserAppidSig::hasExpireBySigType(uint32_t validity, uint32_t appid) const {
  const int64_t issued = userSigList.sigTimeByAppid(appid);
  const int64_t now = base::clock().wallSeconds();
  const bool expired = issued + validity <= now;
  authexLog(expired ? AuthexLogLevel::info : AuthexLogLevel::trace,
            "GenTime : %u, vailidateTime : %u, time : %lu", {issued, validity, now});
  return expired;
}

const platform::RecordTable& MemUserAppidSig::fields() {
  static const auto table = platform::RecordTable::of<MemUserAppidSig>(
      "MemUserAppidSig", nullptr,
      {field<&MemUserAppidSig::userInfo>("userInfo"),
       field<&MemUserAppidSig::userSigList>("userSigList")});
  return table;
}
