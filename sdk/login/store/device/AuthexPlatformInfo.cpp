#include "sdk/login/store/device/AuthexPlatformInfo.h"

#include "base/Bytes.h"
#include "base/Process.h"
#include "platform/ciphers/EcKeyPair.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/tickets/CodedTicket.h"
#include "sdk/login/wire/Primitives.h"

namespace {

std::optional<AuthexPlatformInfo::EcdhKeys> initECDHShareKey() {
  const QByteArray serverKey = base::shared<LoginDeployment>()->bytes("login.ecdhKey");
  const auto pair = platform::EcKeyPair::generate(platform::Curve::secp192k1);
  if (!pair) {
    authexError("ECDH:EC_KEY_new_by_curve_name failed.");
    return std::nullopt;
  }
  const auto secret = pair->agreeWithPoint(viewOf(serverKey));
  if (!secret) {
    authexError("ECDH:Gene ShareKey failed: login.ecdhKey of the deployment has %@", serverKey);
    return std::nullopt;
  }
  return AuthexPlatformInfo::EcdhKeys{
      .ecdhShareKey = AuthexMd5HashBuffer(bytesOf(*secret)),
      .ecdhCliPubKey = bytesOf(pair->publicPoint(platform::EcKeyPair::Point::compressed))};
}

}  // namespace

const std::shared_ptr<AuthexPlatformInfo>& AuthexPlatformInfo::shared() {
  return base::shared<AuthexPlatformInfo>();
}

AuthexPlatformInfo::AuthexPlatformInfo()
    : device(cReadFailFlag),
      deviceGuid(device, config, cReadFailFlag),
      keys(cReadFailFlag),
      tickets(keys) {}

QString AuthexPlatformInfo::appVer() const {
  const std::lock_guard lock(mutex_);
  return appVer_;
}

void AuthexPlatformInfo::setAppVer(const QString& version) {
  const std::lock_guard lock(mutex_);
  appVer_ = version;
}

uint32_t AuthexPlatformInfo::serverTime() const {
  return static_cast<uint32_t>(base::clock().wallSeconds() + dwDiffTime);
}

QByteArray AuthexPlatformInfo::ksidForUser(const QString& account) const {
  const QByteArray own = config.ksidOfAccount(account);
  return own.isEmpty() ? keys.ksidFromKeyChain() : own;
}

std::optional<AuthexPlatformInfo::EcdhKeys> AuthexPlatformInfo::ecdhKeys() {
  const std::lock_guard lock(mutex_);
  if (!ecdhKeys_) ecdhKeys_ = initECDHShareKey();
  return ecdhKeys_;
}

QByteArray AuthexPlatformInfo::savePwdSig(uint32_t uin, const MemSig& tgtgt,
                                          const QByteArray& noPicSig) {
  const auto key = keys.storedKey();
  const auto plain = CodedTicket{uin, tgtgt}.encode();
  if (!key || !plain || tgtgt.sig.isEmpty()) return {};
  const QByteArray pwdSig = AuthexUlvoEncrypt(*plain, *key);
  return config.setSavePwdSigToConfig(pwdSig, noPicSig, uin) ? pwdSig : QByteArray();
}

std::optional<MemSig> AuthexPlatformInfo::decodeUserPwdSigData(const QByteArray& pwdSig,
                                                               uint32_t uin) const {
  const auto plain = keys.tryDecrypt(pwdSig);
  const auto ticket = plain ? CodedTicket::decode(*plain) : std::nullopt;
  if (ticket && ticket->uin == uin) return ticket->sig;
  authexWarn(ticket ? "dwUin error" : "decodeUserPwdSigData error");
  return std::nullopt;
}

QByteArray AuthexPlatformInfo::generateSecGUID_DA1(uint32_t uin, uint32_t appid,
                                                   uint32_t subAppid) const {
  const auto [secG, devPwd, randSeed] = config.secGuidInfo(uin);
  if (secG.isEmpty() || devPwd.isEmpty() || randSeed.isEmpty()) {
    authexInfo("SecGUID nil, G=%lu, DPwd=%lu, Seed=%lu", secG.size(), devPwd.size(),
               randSeed.size());
    return {};
  }
  if (devPwd.size() != 16 || randSeed.size() != 8 || secG.size() != 16) {
    authexError("SecGUID data error, DPwdLen=%lu, RandSeedLen=%lu, SecGLen=%lu", devPwd.size(),
                randSeed.size(), secG.size());
    return {};
  }
  base::ByteWriter block;
  block.write<uint16_t>(1).write<uint64_t>(uin).write(viewOf(guid())).write(viewOf(devPwd));
  block.write<uint32_t>(appid).write<uint32_t>(subAppid).write<uint32_t>(serverTime());
  block.write(viewOf(randSeed));
  return AuthexUlvoEncrypt(bytesOf(block.bytes()), secG);
}

AuthexConfig::SecGuidInfo AuthexPlatformInfo::generateSecGUID_SecG(
    const QByteArray& salt, const QByteArray& randSeed) const {
  const QByteArray devPwd = AuthexRandStr(16);
  return {AuthexMd5HashBuffer(guid() + devPwd + salt), devPwd, randSeed};
}
