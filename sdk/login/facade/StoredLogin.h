#pragma once

#include <QStringList>

#include "sdk/login/store/device/AuthexPlatformInfo.h"

/// What is stored for one account, as it was when this was made, and the rules by which it is
/// valid. Never waits for the login queue or the disk. Any thread.
class StoredLogin {
 public:
  StoredLogin(const AuthexPlatformInfo& platform, const QString& account);

  /// None for a name whose number is not known.
  std::optional<uint32_t> uin() const { return uin_; }
  std::optional<AuthexUserInfo> userInfo() const;

  bool hasRememberPwdSig() const;
  bool isNeedLoginWithPasswd(uint32_t appid) const;
  bool isSigValid(uint32_t appid, uint32_t sigType) const;
  /// Whether the appid's tickets have outlived the life that the server gave them, or a shorter one
  /// unless 0.
  bool hasExpired(uint32_t appid, uint32_t maxAge) const;
  static bool isWebKeyValid(const AuthexPlatformInfo& platform, const MemSig& key);

  /// Ends before the first ticket that is missing.
  QList<MemSig> userSigArray(uint32_t appid, uint32_t sigBitmap,
                             const QList<uint32_t>& otherAppids = {}) const;
  QList<MemSig> userOpenSigArray(const QList<uint32_t>& appids) const;
  /// From kSKeyEntry or kPt4TokenEntry; domains without a ticket are left out.
  QList<MemSig> sigsOfDomains(const QStringList& domains, const QString& entry) const;
  /// The jump-login buffer; null without a "TGT".
  QByteArray userSigBuff(uint32_t appid) const;

 private:
  const AuthexPlatformInfo& platform_;
  const std::optional<uint32_t> uin_;
  const std::optional<MemUserAppidSig> user_;
};
