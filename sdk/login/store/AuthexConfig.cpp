#include "sdk/login/store/AuthexConfig.h"

#include <algorithm>

#include "base/Clock.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/login/store/LoginFiles.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

const QString kKsids = QStringLiteral("AuthexUserKsid");
const QString kPwdSigs = QStringLiteral("AuthexUserPwdSig");
const QString kNoPicSigs = QStringLiteral("AuthexUserNoPicSig");
const QString kDevPwds = QStringLiteral("AuthexSecGUIDDPwd");
const QString kRandSeeds = QStringLiteral("AuthexSecGUIDRandSeed");
const QString kSecGs = QStringLiteral("AuthexSecGUIDG");
const QString kNames = QStringLiteral("AuthexUserName");
const QString kNoPwdFlags = QStringLiteral("AuthexNoPwdFlag");
const QString kSigTimes = QStringLiteral("AuthexSigTime");
const QString kLastInfo = QStringLiteral("AuthexLastInfo");

QString keyOfNumber(uint32_t number) {
  return QString::number(number);
}

void put(QVariantMap& values, const QString& dictionary, const QString& key,
         const QVariant& value) {
  QVariantMap entries = values.value(dictionary).toMap();
  if (!platform::isNone(value)) {
    entries.insert(key, value);
  } else if (entries.remove(key) == 0) {
    return;
  }
  values.insert(dictionary, entries);
}

}  // namespace

bool isPlatNameAccount(const QString& account) {
  const QString text = account.trimmed();
  if (text.size() > 10 || (text.size() == 10 && text.front() > '3')) return true;
  return text.isEmpty() || !std::ranges::all_of(text, [](QChar c) { return c >= '0' && c <= '9'; });
}

QString PhoneNoConvert(const QString& phone) {
  if (phone.size() >= 50) return {};
  const qsizetype dash = phone.indexOf('-');
  if (dash < 0) return phone;
  const QString country = phone.left(dash);
  return (country == "86" ? QString("") : "00" + country) + phone.mid(dash + 1);
}

AuthexConfig::AuthexConfig() : filePath_(dataSafeFilePathWithName("authex_config_file")) {
  const auto stored = readDictionaryFile(filePath_);
  isNew_ = !stored;
  values_ = saved_ = stored.value_or(QVariantMap());
}

QVariant AuthexConfig::configObjectForKey(const QString& key) const {
  const std::lock_guard lock(mutex_);
  return values_.value(key);
}

bool AuthexConfig::setConfigObject(const QVariant& value, const QString& key) {
  return !platform::isNone(value) && save([&](QVariantMap& values) { values.insert(key, value); });
}

QVariant AuthexConfig::entry(const QString& dictionary, const QString& key) const {
  return configObjectForKey(dictionary).toMap().value(key);
}

bool AuthexConfig::setEntry(const QString& dictionary, const QString& key, const QVariant& value) {
  return save([&](QVariantMap& values) { put(values, dictionary, key, value); });
}

bool AuthexConfig::save(const Edit& edit, OnFailure onFailure) {
  const std::lock_guard writing(writeMutex_);
  QVariantMap changed = values_;
  edit(changed);
  const bool isSaved =
      changed == saved_ || writeDictionaryFile(filePath_, changed, base::Durable::machine);
  if (isSaved) saved_ = changed;
  if (isSaved || onFailure == OnFailure::keep) {
    const std::lock_guard lock(mutex_);
    values_ = changed;
  }
  return isSaved;
}

std::optional<uint32_t> AuthexConfig::uinOfAccount(const QString& account) const {
  const QString text = account.trimmed();
  bool isNumber = false;
  const uint32_t uin =
      (isPlatNameAccount(text) ? entry(kNames, text).toString() : text).toUInt(&isNumber);
  return isNumber ? std::optional(uin) : std::nullopt;
}

bool AuthexConfig::setNameToConfig(const QString& name, uint32_t uin) {
  return !name.isEmpty() && setEntry(kNames, name, keyOfNumber(uin));
}

bool AuthexConfig::clearNameToUin(const QString& name) {
  return setEntry(kNames, name, {});
}

QByteArray AuthexConfig::pwdSigUser(uint32_t uin) const {
  return entry(kPwdSigs, keyOfNumber(uin)).toByteArray();
}

QByteArray AuthexConfig::noPicSigUser(uint32_t uin) const {
  return entry(kNoPicSigs, keyOfNumber(uin)).toByteArray();
}

bool AuthexConfig::setSavePwdSigToConfig(const QByteArray& pwdSig, const QByteArray& noPicSig,
                                         uint32_t uin) {
  if (pwdSig.isEmpty()) return false;
  if (pwdSigUser(uin).isEmpty()) authexInfo("tmpA1 NULL. set save pwdSig to config %u", uin);
  const auto edit = [&](QVariantMap& values) {
    put(values, kPwdSigs, keyOfNumber(uin), pwdSig);
    put(values, kNoPicSigs, keyOfNumber(uin), noPicSig);
  };
  if (!save(edit, OnFailure::rollBack)) {
    authexError("save pwdSig to config %u  fail, rollback A1.", uin);
    return false;
  }
  authexTrace("set save pwdSig to config %u TGTGT sig=%@", uin, pwdSig);
  return true;
}

bool AuthexConfig::clearPwdSigUser(uint32_t uin) {
  return save([&](QVariantMap& values) {
    put(values, kPwdSigs, keyOfNumber(uin), {});
    put(values, kNoPicSigs, keyOfNumber(uin), {});
  });
}

AuthexConfig::SecGuidInfo AuthexConfig::secGuidInfo(uint32_t uin) const {
  return {.secG = entry(kSecGs, keyOfNumber(uin)).toByteArray(),
          .devPwd = entry(kDevPwds, keyOfNumber(uin)).toByteArray(),
          .randSeed = entry(kRandSeeds, keyOfNumber(uin)).toByteArray()};
}

bool AuthexConfig::setSaveSecGUIDInfoToConfig(const SecGuidInfo& info, uint32_t uin) {
  if (info.secG.isEmpty() || info.devPwd.isEmpty() || info.randSeed.isEmpty()) {
    authexInfo("SecGUID nil, G=%lu, DPwd=%lu, Seed=%lu", info.secG.size(), info.devPwd.size(),
               info.randSeed.size());
    return false;
  }
  return save([&](QVariantMap& values) {
    put(values, kSecGs, keyOfNumber(uin), info.secG);
    put(values, kDevPwds, keyOfNumber(uin), info.devPwd);
    put(values, kRandSeeds, keyOfNumber(uin), info.randSeed);
  });
}

bool AuthexConfig::setSaveRandSeedToConfig(const QByteArray& seed, uint32_t uin) {
  if (!seed.isEmpty()) return setEntry(kRandSeeds, keyOfNumber(uin), seed);
  authexInfo("sRandSeed nil, Seed=%lu", seed.size());
  return false;
}

QByteArray AuthexConfig::ksidOfAccount(const QString& account) const {
  return entry(kKsids, account).toByteArray();
}

bool AuthexConfig::setKsidToConfig(const QByteArray& ksid, const QString& account) {
  return setEntry(kKsids, account, ksid);
}

uint32_t AuthexConfig::getNoPwdFlagForUser(const QString& account) const {
  const auto uin = uinOfAccount(account);
  return uin && entry(kNoPwdFlags, keyOfNumber(*uin)).toString() == "0" ? 0 : 1;
}

bool AuthexConfig::setNoPwdFlagToConfig(uint32_t flag, const QString& account) {
  const auto uin = uinOfAccount(account);
  authexTrace("Account=%@, uin=%@, flag=%u", account, uin.value_or(0), flag);
  return uin && setEntry(kNoPwdFlags, keyOfNumber(*uin), keyOfNumber(flag));
}

uint32_t AuthexConfig::sigVailidateBySigType(uint32_t tag) const {
  return entry(kSigTimes, keyOfNumber(tag)).toUInt();
}

void AuthexConfig::setSigVailidateTime(uint32_t seconds, uint32_t tag) {
  authexInfo("set sigType=0x%x(%u) time=%u", tag, tag, seconds);
  const std::scoped_lock locks(writeMutex_, mutex_);
  put(values_, kSigTimes, keyOfNumber(tag), qlonglong{seconds});
}

bool AuthexConfig::writeSigTimeToFile() {
  authexInfo("write sigtime to file");
  return save([](QVariantMap&) {});
}

bool AuthexConfig::resetLastLoginInfo(const QString& sdkVersion, const QString& appVersion) {
  return save([&](QVariantMap& values) {
    put(values, kLastInfo, "LoginTime", qlonglong{base::clock().wallSeconds()});
    put(values, kLastInfo, "LoginSdkVer", sdkVersion);
    put(values, kLastInfo, "LoginAppVer", appVersion);
  });
}

uint32_t AuthexConfig::lastLoginTime() const {
  return entry(kLastInfo, "LoginTime").toUInt();
}

QString AuthexConfig::lastLoginSdkVer() const {
  return entry(kLastInfo, "LoginSdkVer").toString();
}

QString AuthexConfig::lastLoginAppVer() const {
  return entry(kLastInfo, "LoginAppVer").toString();
}
