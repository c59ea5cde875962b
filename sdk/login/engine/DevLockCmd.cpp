#include "sdk/login/engine/DevLockCmd.h"

#include "base/Process.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

/// Numbers the requests of all device locks of the program: 1, 3, 5 ...
struct DevLockSequence {
  uint32_t iDevLockSeq = 0;
  uint32_t next() { return std::exchange(iDevLockSeq, iDevLockSeq + 2) + 1; }
};

}  // namespace

DevLockCmd::DevLockCmd(uint32_t appid, uint32_t subAppid, uint32_t smsAppid)
    : dwSubAppId_(subAppid) {
  head.dwAppId = appid;
  head.wLocalID = static_cast<uint16_t>(AuthexPlatformInfo::shared()->lang);
  devLockTlvList_.add<Tlv_0x5_SmsConfig>().dwSmsAppId = smsAppid;
}

void DevLockCmd::resetProtocol() {
  head.dwUin = head.wSysType = 0;
  head.cEncrypt = head.cReTry = 0;
  devLockTlvList_.removeIf([](uint16_t tag) { return tag != Tlv_0x5_SmsConfig::kTag; });
}

QString DevLockCmd::getUinAccount(const QString& account) {
  if (!isPlatNameAccount(account)) return account;
  const auto uin = AuthexPlatformInfo::shared()->config.uinOfAccount(account);
  return uin ? QString::number(*uin) : account;
}

AuthexTlvPtr DevLockCmd::clientAppInfoTlv(const QString& account) const {
  const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const auto uin = platform.config.uinOfAccount(account);
  const auto tgt = uin ? platform.tickets.sigByAppid(*uin, head.dwAppId, "TGT") : std::nullopt;
  if (!tgt) authexWarn("no TGT of %@ for appid %u", account, head.dwAppId);
  const auto record = std::make_shared<Tlv_0x2_AppInfo>();
  record->dwAppId = head.dwAppId;
  record->dwSubAppId = dwSubAppId_;
  record->sLoginKey = tgt ? tgt->sig : QByteArray();
  record->sGUID = platform.guid();
  record->sAppName = platform.device.appMainBundleIndentify;
  record->sSdkVersion = platform.device.authexIosSdkVer;
  record->sPlatform = platform.device.devType;
  record->sOsVersion = platform.device.iosVer;
  return record;
}

DevLockCmd::Result DevLockCmd::encodeQueryDevLockStatus(const QString& account, QByteArray& out) {
  return encode(wMsgType_QueryStatus, {clientAppInfoTlv(account)}, out);
}

DevLockCmd::Result DevLockCmd::encodeAskDevLockSms(QByteArray& out) {
  return encode(
      wMsgType_GetSms,
      {devLockTlvList_.find(kDevLockQuerySigTag), devLockTlvList_.find(Tlv_0x5_SmsConfig::kTag)},
      out);
}

DevLockCmd::Result DevLockCmd::encodeCheckDevLockSms(const QString& account, QByteArray& out,
                                                     const QString& code,
                                                     const QByteArray& sppKey) {
  std::vector records = {devLockTlvList_.find(kDevLockQuerySigTag), clientAppInfoTlv(account)};
  if (!code.isEmpty()) {
    const auto typed = std::make_shared<Tlv_0x7_VerifySmsCode>();
    typed->sSmsCode = code;
    records.push_back(typed);
  }
  if (!sppKey.isEmpty()) {
    records.push_back(std::make_shared<DevLockTlv_Buf>(kDevLockSppKeyTag, sppKey));
  }
  return encode(wMsgType_CheckSms, records, out);
}

DevLockCmd::Result DevLockCmd::closeDevLockSec(const QString& account, QByteArray& out) {
  return encode(wMsgType_CloseStatus, {clientAppInfoTlv(account)}, out);
}

DevLockCmd::Result DevLockCmd::encode(uint16_t message, const std::vector<AuthexTlvPtr>& records,
                                      QByteArray& out) {
  head.wMsgType = message;
  TlvList body;
  for (const AuthexTlvPtr& record : records) body.add(record);
  if (body.size() != records.size()) return missingTlv;
  DevLockHead sent = head;
  sent.dwPkgSeq = base::shared<DevLockSequence>()->next();
  sent.cEncrypt = sent.cReTry = 0;
  const QByteArray packet = sent.packet(body);
  authexInfo("len:%lu", packet.size());
  out += packet;
  return packet.isNull() ? tooLarge : ok;
}

DevLockHead::Result DevLockCmd::decodeDevLockHead(base::ByteReader& reply) {
  const size_t size = reply.left();
  const DevLockHead::Result result = head.decode(reply);
  if (result == DevLockHead::wrongStart) authexError("STX error");
  if (result == DevLockHead::wrongLength)
    authexError("DevLock return pkg len error, recv=%u", size);
  return result;
}

bool DevLockCmd::decodeDevLockTlvList(base::ByteReader& reply) {
  TlvList records(DevLockTlv_Factory::initTlvWithTag);
  Fields reader(reply);
  reader(records);
  // The result of an earlier reply must not pass for this one's.
  devLockTlvList_.removeIf([](uint16_t tag) { return tag == Tlv_0x1_CommRsp::kTag; });
  for (const AuthexTlvPtr& record : records) devLockTlvList_.set(record);
  if (!reader.ok()) authexError("!!!!! Decode tlv t = 0x%x Failed.", records.damagedTag());
  return reader.ok();
}

std::optional<uint32_t> DevLockCmd::getServerResult(AuthexErrInfo& tips) const {
  const auto result = devLockTlvList_.find<Tlv_0x1_CommRsp>();
  if (!result) {
    authexError("tlv_response: nil.");
    return std::nullopt;
  }
  tips.wErrorCode = static_cast<uint16_t>(result->dwRetCode);
  tips.sErrorTitle = result->sErrorTitle;
  tips.sErrorMsg = result->sErrorMsg;
  tips.wErrorAddType = result->wErrorInfoType;
  tips.sErrorAdd = result->sErrorInfo;
  return result->dwRetCode;
}

QByteArray DevLockCmd::getQuerySig() const {
  const QByteArray signature = devLockTlvList_.bytes(kDevLockQuerySigTag);
  if (!signature.isEmpty()) return signature;
  authexError("QuerySig is empty:%lu.", signature.size());
  return {};
}

QByteArray DevLockCmd::getSppKey() const {
  const auto setup = devLockTlvList_.find<Tlv_0x3_DevSetupInfo>();
  const QByteArray key = devLockTlvList_.bytes(kDevLockSppKeyTag);
  if (setup && setup->cAllowSet != 1) {
    authexError("Warnning, cAllowSet=%d, but not 1.", setup->cAllowSet);
  }
  if (setup && !key.isEmpty()) return key;
  authexError("SppKey is empty:%lu.", key.size());
  return {};
}

std::shared_ptr<const SmsAllowance> DevLockCmd::getSmsInfo() const {
  const auto allowance = devLockTlvList_.find<Tlv_0x6_SmsInfo>();
  if (!allowance) authexError("tlv_smsinfo: nil.");
  return allowance;
}
