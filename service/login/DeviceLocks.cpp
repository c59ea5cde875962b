#include "service/login/DeviceLocks.h"

namespace service {
namespace {

namespace result {
constexpr uint32_t done = 0;
constexpr uint32_t badRequest = 1;
constexpr uint32_t smsNotSent = 2;
}  // namespace result

QString messageFor(uint32_t code) {
  if (code == kDevLockWrongSmsCode) return QStringLiteral("验证码错误。");
  if (code == result::smsNotSent) return QStringLiteral("无法发送短信，请稍后再试。");
  return code == result::done ? QString() : QStringLiteral("请求已失效，请重试。");
}

QByteArray guidOf(const TlvList& request) {
  const auto client = request.find<Tlv_0x2_AppInfo>();
  return client ? client->sGUID : QByteArray();
}

}  // namespace

QByteArray DeviceLocks::answer(uint32_t user, const QByteArray& packet) {
  base::ByteReader in(viewOf(packet));
  DevLockHead head;
  TlvList request(DevLockTlv_Factory::initTlvWithTag);
  auto account = accounts_.find(user);
  if (!account || head.decode(in) != DevLockHead::ok ||
      !Fields::read(bytesOf(in.rest()), request)) {
    return {};
  }
  TlvList reply;
  auto& outcome = reply.add<Tlv_0x1_CommRsp>();
  outcome.dwRetCode = dispatch(head.wMsgType, {*account, request, reply});
  outcome.sErrorMsg = messageFor(outcome.dwRetCode);
  return head.packet(reply);
}

uint32_t DeviceLocks::dispatch(uint16_t message, const Call& call) {
  if (message == devLockQueryStatus) return status(call);
  if (message == devLockClose) return setLocked(call.account, false);
  Query* const query = queries_.find(call.request.bytes(kDevLockQuerySigTag));
  if (!query || query->uin != call.account.uin) return result::badRequest;
  if (message == devLockGetSms) return sendSms(call, *query);
  return message == devLockCheckSms ? turnOn(call, *query) : result::badRequest;
}

uint32_t DeviceLocks::status(const Call& call) {
  const LoginAccount& account = call.account;
  const bool isKnown = accounts_.deviceSecret(account.uin, guidOf(call.request)).has_value();
  const QByteArray sppKey = isKnown ? AuthexRandStr(kAuthexKeySize) : QByteArray();
  auto& setup = call.reply.add<Tlv_0x3_DevSetupInfo>();
  setup.dwDevSetup = account.isLocked;
  setup.cAllowSet = isKnown;
  outbox_.describe(call.reply.add<Tlv_0x4_MbMobileInfo>(), account.phone);
  call.reply.add<Tlv_0xE_MbGuideInfo>();
  call.reply.addBytes(kDevLockQuerySigTag,
                      queries_.add({account.uin, SmsCode(account.phone), sppKey}));
  if (isKnown) call.reply.addBytes(kDevLockSppKeyTag, sppKey);
  return result::done;
}

uint32_t DeviceLocks::sendSms(const Call& call, Query& query) {
  const bool isSent = outbox_.send(query.code);
  outbox_.describe(call.reply.add<Tlv_0x6_SmsInfo>(), query.code.phone());
  return isSent ? result::done : result::smsNotSent;
}

uint32_t DeviceLocks::turnOn(const Call& call, Query& query) {
  const auto typed = call.request.find<Tlv_0x7_VerifySmsCode>();
  const bool hasKey =
      !query.sppKey.isEmpty() && call.request.bytes(kDevLockSppKeyTag) == query.sppKey;
  if (!hasKey && !(typed && query.code.check(typed->sSmsCode))) return kDevLockWrongSmsCode;
  const QByteArray guid = guidOf(call.request);
  if (!hasKey && !accounts_.deviceSecret(query.uin, guid))
    accounts_.admitDevice(query.uin, guid, "");
  return setLocked(call.account, true);
}

uint32_t DeviceLocks::setLocked(LoginAccount& account, bool isLocked) {
  account.isLocked = isLocked;
  accounts_.update(account);
  return result::done;
}

}  // namespace service
