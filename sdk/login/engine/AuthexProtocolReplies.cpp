// The half of AuthexProtocol that reads a reply, files its records and tells the session.

#include <algorithm>

#include "base/Clock.h"
#include "sdk/login/engine/AuthexAlert.h"
#include "sdk/login/engine/AuthexProtocol.h"
#include "sdk/login/engine/AuthexTransport.h"
#include "sdk/login/engine/ReplyCodes.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/log/ErrorLogReport.h"

namespace {

constexpr qsizetype kLargestPlainText = 10'240;
constexpr uint16_t kTicketBlockTag = 0x119;
constexpr uint16_t kContainerTag = 0x161;
constexpr uint16_t kSaltTag = 0x183;
constexpr uint16_t kDA2Tag = 0x203;
constexpr int64_t kSecondsPerDay = 86'400;

void showTip(const AuthexTlv_0x149& tip) {
  const AuthexAlert alert{tip.sTipsTitle, tip.sTipsContent, wording(kWordingOK),
                          tip.wTipsType == 1 ? tip.sOtherInfo : QString()};
  alert.show(1);
}

void uploadLogs(const AuthexTlv_0x150& request) {
  const bool isOnWifi = AuthexPlatformInfo::netState() == AuthexPlatformInfo::wifi;
  if (request.cNet != 0 && !(request.cNet == 1 && isOnWifi)) return;
  for (int day = 0; day < 32; ++day) {
    if (!(request.dwBitmap >> day & 1)) continue;
    ErrorLogReport::singleton()->uploadLogWithDay(
        ErrorLogReport::dayText(base::clock().wallSeconds() - day * kSecondsPerDay));
  }
}

AuthexErrInfo errorRecord(const AuthexTlv_0x146* fromServer) {
  AuthexErrInfo error;
  error.sErrorTitle = fromServer ? fromServer->sErrorTitle : wording(kWordingLoginFailed);
  if (!fromServer) return error;
  error.wErrorCode = fromServer->wErrorCode;
  error.sErrorMsg = fromServer->sErrorMsg;
  error.wErrorAddType = fromServer->wErrorInfoType;
  error.sErrorAdd = fromServer->sErrorInfo;
  return error;
}

void tell(AuthexSelfCallBackProcotol& session, const ReplyMeaning& meaning,
          const AuthexErrInfo& error, const TlvStore& store) {
  switch (meaning.outcome) {
    case ReplyMeaning::success:
      return session.protocolLoginSuccessSig();
    case ReplyMeaning::picture:
      return session.protocolShowPicture();
    case ReplyMeaning::challenge:
      return session.caculateChallenge();
    case ReplyMeaning::smsLoginCode:
      return session.protocolInputSmsCodeBySmsVerifyLogin();
    case ReplyMeaning::secGuid:
      return session.protocolNegotiateSecGUID();
    case ReplyMeaning::error:
      return session.protocolLoginError(meaning.result, error);
    case ReplyMeaning::smsCode:
      if (const auto phone = store.onDevLockSmsCheck()) {
        authexInfo("tagsms TimeLimit = %d", phone->wTimeLimit);
        return session.protocolInputSmsCode(*phone);
      }
      authexError("onDevLockSmsCheck ERROR");
      [[fallthrough]];
    case ReplyMeaning::failed:
      return session.protocolLoginFailed(meaning.result, error);
  }
}

}  // namespace

void AuthexProtocol::didReceiveFrame(const std::optional<QByteArray>& rest, qsizetype size) {
  stInfo_.wResvDataLen = static_cast<uint16_t>(size);
  const auto body = rest ? openReply(*rest) : std::nullopt;
  const bool isWhole = body && decodeReply(*body);
  isWhole ? dispatch() : recvPkgError(size);
}

std::optional<QByteArray> AuthexProtocol::openReply(const QByteArray& rest) const {
  const auto keys = AuthexPlatformInfo::shared()->ecdhKeys();
  const auto body = ReplyFrame::openRest(rest, {keys ? keys->ecdhShareKey : QByteArray(), sKey_},
                                         kLargestPlainText);
  if (body) {
    authexInfo("pkg decrypt success!!!retryTime=%u", retryTimes_);
  } else {
    authexError(rest.endsWith(static_cast<char>(kEndByte)) ? "Default Key Decrypt error again!!"
                                                           : "can not find ETX");
  }
  return body;
}

bool AuthexProtocol::decodeReply(const QByteArray& body) {
  LoginReplyBody reply;
  const bool isWhole = Fields::read(body, reply);
  cReplyCode_ = reply.cReplyCode;
  authexInfo("Rsp SubCmd = %d", reply.wSubCmd);
  authexInfo("Rsp cReplyCode = 0x%x", reply.cReplyCode);
  authexInfo("Rsp wTlvNum = %d", reply.tlvs.size());
  replyHasDA2_ = false;
  // The words of a refusal and the wish for a log belong to the reply that brings them.
  for (const uint16_t tag : {AuthexTlv_0x146::kTag, AuthexTlv_0x150::kTag}) removeBasicTlv(tag);
  if (!std::ranges::all_of(reply.tlvs, [this](const auto& record) { return file(record); })) {
    return false;
  }
  isWhole ? dropStaleDA2() : authexError("tlv: 0x%x decode fail.", reply.tlvs.damagedTag());
  return isWhole;
}

bool AuthexProtocol::file(const AuthexTlvPtr& record) {
  authexTrace("****************  Decode tlv t = 0x%x", record->wTlvT);
  if (record->wTlvT == kSaltTag) return fileSalt(record);
  if (record->wTlvT == kContainerTag) return fileContainer(buffOf(record));
  if (record->wTlvT == kTicketBlockTag) return fileTicketBlock(buffOf(record));
  addBasicTlv(record);
  return true;
}

bool AuthexProtocol::fileSalt(const AuthexTlvPtr& record) {
  uint64_t salt = 0;
  if (!Fields::read(buffOf(record), salt)) return false;
  auto& pending = AuthexPlatformInfo::shared()->pending;
  const auto delegate = protocolDelegate_.lock();
  const bool isMainAccount = delegate && delegate->isSmsVerifyLogin();
  (isMainAccount ? pending.ddwSmsVerifyLoginMUin : pending.ddwRandSalt) = salt;
  addBasicTlv(record);
  return true;
}

bool AuthexProtocol::fileContainer(const QByteArray& value) {
  TlvList records;
  const bool isWhole = Fields::read(value, records);
  const auto delegate = protocolDelegate_.lock();
  for (const AuthexTlvPtr& record : records) {
    authexTrace("****************  Decode 0x161 tlv t = 0x%x", record->wTlvT);
    addBasicTlv(record);
    if (record->wTlvT == kEcdhBackTag && delegate) delegate->setEcdhBackSig(buffOf(record));
  }
  if (!isWhole) authexError("0x161 tlv decode fail. t=0x%x", records.damagedTag());
  return isWhole;
}

bool AuthexProtocol::fileTicketBlock(const QByteArray& value) {
  const auto plain = AuthexUlvoDecrypt(value, A1_Key_, kLargestPlainText);
  if (!plain) {
    authexError("0x119 Decrypt error");
    return false;
  }
  TlvList records;
  const bool isWhole = Fields::read(*plain, records);
  for (const AuthexTlvPtr& record : records) {
    authexTrace("******Decode 0x119 tlv t=0x%x", record->wTlvT);
    addBasicTlv(record);
  }
  replyHasDA2_ = replyHasDA2_ || records.find(kDA2Tag);
  if (const auto account = records.find<AuthexTlv_0x113>()) setPkgHeadUin(account->dwUin);
  const auto delegate = protocolDelegate_.lock();
  if (const auto password = records.find<AuthexTlv_0x186>(); password && delegate) {
    delegate->protocolSetPwdFlag(static_cast<int8_t>(password->cFlag));
  }
  if (const auto tip = records.find<AuthexTlv_0x149>()) showTip(*tip);
  if (!isWhole) authexError("0x119 tlv decode fail. t=0x%x", records.damagedTag());
  return isWhole;
}

void AuthexProtocol::dropStaleDA2() const {
  // The mask has the value of the tag: the types A4, A5 and LSKEY together.
  const auto wanted = basicTlv<AuthexTlv_0x100>();
  const bool wasAskedFor = wanted && (wanted->dwGetSig & kDA2Tag) == kDA2Tag;
  if (replyHasDA2_ || !wasAskedFor || !step_ || !step_->spendsPasswordTicket()) return;
  authexInfo("not return DA2 going to delete DA2 in dict");
  (void)AuthexPlatformInfo::shared()->tickets.removeSig("DA2", pkgHeadUin(), dwDstSigAppid());
}

void AuthexProtocol::updateIPList() const {
  if (connection_->reached().host.isEmpty()) return;
  const LoginTransport transport = connection_->transport();
  LoginEndpoint next;
  if (const auto both = basicTlv<AuthexTlv_0x173>()) {
    authexInfo("SetIP bin:%@:%d, http:%@:%d", both->sBinHost, both->wBinPort, both->sHttpHost,
               both->wHttpPort);
    next = transport == LoginTransport::bin ? LoginEndpoint{both->sBinHost, both->wBinPort}
                                            : LoginEndpoint{both->sHttpHost, both->wHttpPort};
  } else if (const auto one = basicTlv<AuthexTlv_0x140>()) {
    authexInfo("Next Server IP %@ : %u", one->sLoginHost, one->wHostPort);
    next = {one->sLoginHost, one->wHostPort};
  }
  (void)AuthexPlatformInfo::shared()->stServerinfo.setNextIP(connection_->reached(), next,
                                                             transport);
}

void AuthexProtocol::dispatch() {
  authexInfo("Decode TLV list end");
  updateIPList();
  networkInfoReport(cReplyCode_);
  const auto logRequest = basicTlv<AuthexTlv_0x150>();
  endStep();

  const AuthexErrInfo error = errorRecord(basicTlv<AuthexTlv_0x146>().get());
  if (cReplyCode_ == 0) {
    judge(error);
  } else {
    applyNotice(error, false, error.wErrorCode ? error.wErrorCode : cReplyCode_,
                [this](const AuthexErrInfo& explained) { judge(explained); });
  }
  if (logRequest) uploadLogs(*logRequest);
}

void AuthexProtocol::judge(AuthexErrInfo error) {
  const bool isExplained = cReplyCode_ != 0 && error.wErrorCode == AuthexProtocolResult::notice;
  const ReplyMeaning& meaning =
      meaningOfReplyCode(isExplained ? int{AuthexProtocolResult::notice} : cReplyCode_);
  authexInfo("%@", meaning.logText);
  if (meaning.needsCorrection) replyCodeActionType_ = 1;
  if (meaning.wording && !basicTlv<AuthexTlv_0x146>()) {
    error.wErrorCode = meaning.errorCode;
    error.sErrorMsg = wording(*meaning.wording);
  }
  if (const auto delegate = protocolDelegate_.lock()) tell(*delegate, meaning, error, *this);
}

void AuthexProtocol::recvPkgError(qsizetype size) {
  networkInfoReport(ProcessNetworkInfo::kBadReply, "return pkg error");
  authexInfo("recvPkgError: data.length: %lu", size);
  failStep(AuthexProtocolResult::badReply, wording(kWordingReturnPkgErr));
}

void AuthexProtocol::failStep(int result, const QString& message) {
  endStep();
  AuthexErrInfo error = errorRecord(nullptr);
  error.wErrorCode = static_cast<uint16_t>(result);
  error.sErrorMsg = message;
  if (const auto delegate = protocolDelegate_.lock()) delegate->protocolLoginFailed(result, error);
}
