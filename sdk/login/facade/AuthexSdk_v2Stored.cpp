#include <algorithm>

#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/StoredLogin.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/log/AuthexLog.h"

// What the facade tells of the store, and how it clears it. Clearing waits for the login queue, so
// that it never falls into the middle of a login's intake.

bool AuthexSdk_v2::isNeedLoginWithPasswd_v2(const QString& account, uint32_t appid) const {
  return StoredLogin(*platform_, account).isNeedLoginWithPasswd(appid);
}

bool AuthexSdk_v2::hasPasswordSig_v2(const QString& account) const {
  return StoredLogin(*platform_, account).hasRememberPwdSig();
}

bool AuthexSdk_v2::checkLocalSigValid_v2(const QString& account, uint32_t appid,
                                         uint32_t sigType) const {
  return StoredLogin(*platform_, account).isSigValid(appid, sigType);
}

bool AuthexSdk_v2::checkLocalSKeyValid(const MemSig& sKey) const {
  return StoredLogin::isWebKeyValid(*platform_, sKey);
}

QList<MemSig> AuthexSdk_v2::getMemUserSig_v2(const QString& account, uint32_t appid,
                                             uint32_t sigBitmap, const Appids& otherAppids,
                                             std::optional<uint32_t> maxAge) const {
  const StoredLogin stored(*platform_, account);
  if (maxAge && stored.hasExpired(appid, *maxAge)) return {};
  return stored.userSigArray(appid, sigBitmap, otherAppids);
}

QList<MemSig> AuthexSdk_v2::getMemOpenSig_v2(const QString& account, const Appids& appids) const {
  return StoredLogin(*platform_, account).userOpenSigArray(appids);
}

QList<MemSig> AuthexSdk_v2::getMemSKeySig_v2(const QString& account,
                                             const QStringList& domains) const {
  return StoredLogin(*platform_, account)
      .sigsOfDomains(QStringList{"SUPER_SKEY"} + domains, kSKeyEntry);
}

QList<MemSig> AuthexSdk_v2::getMemPT4Token(const QString& account,
                                           const QStringList& domains) const {
  return StoredLogin(*platform_, account).sigsOfDomains(domains, kPt4TokenEntry);
}

std::optional<AuthexUserInfo> AuthexSdk_v2::getBasicUserInfo_v2(const QString& account) const {
  return StoredLogin(*platform_, account).userInfo();
}

QByteArray AuthexSdk_v2::getJumpLoginBuff_v2(const QString& account, uint32_t appid) const {
  return StoredLogin(*platform_, account).userSigBuff(appid);
}

QString AuthexSdk_v2::lastLoginUser() const {
  return platform_->loginUsers.lastLoginUserAccount();
}

QStringList AuthexSdk_v2::loginUserHistory() const {
  return platform_->loginUsers.loginUserList();
}

bool AuthexSdk_v2::IsUserSetPasswd(const QString& account) const {
  return platform_->config.getNoPwdFlagForUser(account) != 0;
}

void AuthexSdk_v2::SetUserHasPasswd(const QString& account) {
  SetUserPasswdTest(account, 1);
}

void AuthexSdk_v2::SetUserPasswdTest(const QString& account, uint32_t flag) {
  platform_->config.setNoPwdFlagToConfig(flag, account);
}

void AuthexSdk_v2::clearPasswordSig_v2(const QString& account) {
  authexRunQueue().sync([&] {
    const auto uin = platform_->config.uinOfAccount(account);
    if (!uin) return;
    authexInfo("clearRememberPwdSig for user %@ %u", account, *uin);
    platform_->config.clearPwdSigUser(*uin);
  });
}

bool AuthexSdk_v2::clearSig(const QString& account, uint32_t appid, const QString& key) {
  return onLoginQueue([&] {
    authexInfo("clear sig=%@ userAccount=%@", key, account);
    const auto uin = platform_->config.uinOfAccount(account);
    if (!uin || !platform_->tickets.user(*uin)) return true;
    platform_->tickets.change(*uin, [&](MemUserAppidSig& user) {
      if (key == kSKeyEntry || key == kPt4TokenEntry) {
        user.userSigList.removeMemSigByAppid(appid, sigTypeToName(SigType::sKey));
      }
      user.userSigList.removeMemSigByKey(key);
    });
    return platform_->tickets.writeSigDataTofile();
  });
}

bool AuthexSdk_v2::clearPSkeySig(const QString& account, uint32_t appid) {
  return clearSig(account, appid, kSKeyEntry);
}

bool AuthexSdk_v2::clearPT4Token(const QString& account, uint32_t appid) {
  return clearSig(account, appid, kPt4TokenEntry);
}

bool AuthexSdk_v2::switchUser_v2(const QString& account) {
  return onLoginQueue([&] {
    authexInfo("clearUserLoginData uin:%@.", account);
    const auto uin = platform_->config.uinOfAccount(account);
    if (!uin) return true;
    platform_->tickets.removeUser(*uin);
    platform_->config.clearNameToUin(account.trimmed());
    platform_->tickets.writeExtensionShareSig();
    return platform_->tickets.writeSigDataTofile();
  });
}

bool AuthexSdk_v2::clearUserLoginData_v2(const QString& account) {
  return onLoginQueue([&] {
    clearPasswordSig_v2(account);
    return switchUser_v2(account);
  });
}

bool AuthexSdk_v2::clearUserLoginData(const QString& account, uint32_t appid) {
  return onLoginQueue([&] {
    const auto uin = platform_->config.uinOfAccount(account);
    return !uin || platform_->tickets.removeSigs(*uin, appid);
  });
}

QByteArray AuthexSdk_v2::guid() const {
  return platform_->guid();
}

QString AuthexSdk_v2::guidString() const {
  return guid().toHex().toUpper();
}

QByteArray AuthexSdk_v2::ksid() const {
  return platform_->keys.ksidFromKeyChain();
}

void AuthexSdk_v2::clearKsid() {
  platform_->keys.resetKeyChain();
}

uint32_t AuthexSdk_v2::serverTime() const {
  return platform_->serverTime();
}

bool AuthexSdk_v2::isNameAccount(const QString& account) {
  return isPlatNameAccount(account);
}

void AuthexSdk_v2::setExtensionShareGroupId(const QString& group) {
  platform_->tickets.setExtensionShareGroupsId(group);
  platform_->tickets.writeExtensionShareSig();
}

bool AuthexSdk_v2::addSKeyDomain(const QString& domain) {
  return platform_->domains.addDomain(domain, WebDomains::psKey);
}

bool AuthexSdk_v2::addDomain(const QString& account, const QStringList& domains, bool getPskey,
                             bool getPt4token, bool checkExpired) {
  if (!getPskey && !getPt4token) return false;
  authexInfo("user=%@ domain num=%lu bPskey=%d bPt4token=%d checkExpired=%d", account,
             domains.size(), getPskey, getPt4token, checkExpired);
  const StoredLogin stored(*platform_, account);
  const auto isMissing = [&](const QString& domain, const QString& entry) {
    return !checkExpired ||
           std::ranges::none_of(stored.sigsOfDomains({domain}, entry),
                                std::bind_front(&AuthexSdk_v2::checkLocalSKeyValid, this));
  };
  return std::ranges::all_of(domains, [&](const QString& domain) {
    uint8_t flags = 0;
    if (getPskey && isMissing(domain, kSKeyEntry)) flags |= WebDomains::psKey;
    if (getPt4token && isMissing(domain, kPt4TokenEntry)) flags |= WebDomains::pt4Token;
    authexInfo("domain=%@ flag=%u", domain, flags);
    return flags == 0 || platform_->domains.addDomain(domain, flags);
  });
}

void AuthexSdk_v2::clearSKeyDomainList() {
  platform_->domains.RemovePskeyDomainList();
}

void AuthexSdk_v2::clearPT4TokenDomainList() {
  platform_->domains.RemovePt4TokenDomainList();
}
