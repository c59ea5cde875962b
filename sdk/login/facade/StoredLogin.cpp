#include "sdk/login/facade/StoredLogin.h"

#include "base/Clock.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/tickets/CodedTicket.h"
#include "sdk/login/store/tickets/SigType.h"
#include "sdk/login/wire/Primitives.h"

namespace {

using namespace SigType;

/// Hosts rely on it.
constexpr uint32_t kOrderOfTickets[] = {
    a4,   a5, miniA2, a8,    stWeb,   st,       lsKey, sKey, sig64,     accessToken, openKey,
    vKey, d2, sid,    aqSig, lhgqSig, payToken, pfKey, da2,  qrPushSig, stNew,       tgt};

}  // namespace

StoredLogin::StoredLogin(const AuthexPlatformInfo& platform, const QString& account)
    : platform_(platform),
      uin_(platform.config.uinOfAccount(account)),
      user_(uin_ ? platform.tickets.user(*uin_) : std::nullopt) {}

std::optional<AuthexUserInfo> StoredLogin::userInfo() const {
  return user_ ? std::optional(user_->userInfo) : std::nullopt;
}

bool StoredLogin::hasRememberPwdSig() const {
  return uin_ && !platform_.config.pwdSigUser(*uin_).isEmpty();
}

bool StoredLogin::isNeedLoginWithPasswd(uint32_t appid) const {
  if (isSigValid(appid, tgt)) return false;
  if (!hasRememberPwdSig()) return true;
  if (!platform_.decodeUserPwdSigData(platform_.config.pwdSigUser(*uin_), *uin_)) {
    authexError("decode ERROR");
    return true;
  }
  return platform_.config.noPicSigUser(*uin_).isEmpty();
}

bool StoredLogin::isSigValid(uint32_t appid, uint32_t sigType) const {
  const QString name = sigTypeToName(sigType);
  if (!user_ || !user_->sigByAppid(appid, name)) {
    authexInfo("CAN NOT Find Sig %@ in Mem for Appid %u %@", name, appid, uin_.value_or(0));
    return false;
  }
  const uint32_t validity = platform_.config.sigVailidateBySigType(sigTypeToTlvT(sigType));
  if (!user_->hasExpireBySigType(validity, appid)) return true;
  authexInfo("Sig %@ in Mem for Appid %u is INVAILED", name, appid);
  return false;
}

bool StoredLogin::hasExpired(uint32_t appid, uint32_t maxAge) const {
  const bool hasExpired = user_ && user_->hasExpireByAppid(appid, maxAge);
  if (hasExpired) authexInfo("sig time out...");
  return hasExpired;
}

bool StoredLogin::isWebKeyValid(const AuthexPlatformInfo& platform, const MemSig& key) {
  const int64_t validity = platform.config.sigVailidateBySigType(sigTypeToTlvT(sKey));
  const bool isValid = base::clock().wallSeconds() < key.dwSigTime + validity;
  authexTrace("sigName=%@ sigTime=%u validTime=%u isValid=%d", key.sigName, key.dwSigTime, validity,
              isValid);
  return isValid;
}

QList<MemSig> StoredLogin::userSigArray(uint32_t appid, uint32_t sigBitmap,
                                        const QList<uint32_t>& otherAppids) const {
  if (!user_) {
    authexInfo(uin_ ? "userSig is nil" : "cannot find name -> uin");
    return {};
  }
  QList<std::pair<uint32_t, uint32_t>> wanted;
  for (const uint32_t type : kOrderOfTickets) {
    if (sigBitmap & type) wanted.emplace_back(appid, type);
  }
  if (sigBitmap & st) {
    for (const uint32_t other : otherAppids) wanted.emplace_back(other, st);
  }

  QList<MemSig> sigs;
  for (const auto& [owner, type] : wanted) {
    const auto sig = user_->sigByAppid(owner, sigTypeToName(type));
    if (!sig) {
      authexInfo("Not Find Sig %@ in Mem for user %@ Appid 0x%x", sigTypeToName(type), *uin_,
                 owner);
      break;
    }
    sigs << *sig;
  }
  return sigs;
}

QList<MemSig> StoredLogin::userOpenSigArray(const QList<uint32_t>& appids) const {
  authexInfo("UIN:%@, AppIdCnt:%u .", uin_.value_or(0), appids.size());
  QList<MemSig> sigs;
  if (!user_) return sigs;
  for (const uint32_t appid : appids) sigs << user_->userSigList.openSigByAppid_v2(appid);
  return sigs;
}

QList<MemSig> StoredLogin::sigsOfDomains(const QStringList& domains, const QString& entry) const {
  QList<MemSig> sigs;
  if (!user_) return sigs;
  for (const QString& domain : domains) {
    if (const auto sig = user_->userSigList.sigByDomain(domain, entry)) sigs << *sig;
  }
  return sigs;
}

QByteArray StoredLogin::userSigBuff(uint32_t appid) const {
  const auto sig = user_ ? user_->sigByAppid(appid, sigTypeToName(tgt)) : std::nullopt;
  const auto plain = sig ? CodedTicket{*uin_, *sig}.encode() : std::nullopt;
  if (plain) return AuthexUlvoEncrypt(*plain, platform_.guid());
  authexError("Can not find A2 in Mem for encodeUserJumpLoginBuff");
  return {};
}
