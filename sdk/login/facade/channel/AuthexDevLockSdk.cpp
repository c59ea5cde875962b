#include "sdk/login/facade/channel/AuthexDevLockSdk.h"

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

using Delegate = AuthexDevLockDelegate;

constexpr uint32_t kDevLockRole = 505;
constexpr uint16_t kGuideTag = 0x12;
constexpr uint16_t kTransferTag = 0x13;

}  // namespace

AuthexDevLockSdk::AuthexDevLockSdk(uint32_t appid, uint32_t subAppid, uint32_t smsAppid,
                                   const std::weak_ptr<Delegate>& delegate)
    : host_(delegate), appid_(appid), command_(appid, subAppid, smsAppid) {}

int AuthexDevLockSdk::queryDevLockStatus(const QString& account) {
  return onLoginQueue([&] {
    if (status_ == Status::idle) resetDevLockProcess();
    return send(account, Status::querying, "encodeQueryDevLockStatus",
                [&](QByteArray& out) { return command_.encodeQueryDevLockStatus(account, out); });
  });
}

int AuthexDevLockSdk::askDevLockSms(const QString& account) {
  return onLoginQueue([&] {
    return send(account, Status::askingSms, "encodeAskDevLockSms",
                [&](QByteArray& out) { return command_.encodeAskDevLockSms(out); });
  });
}

int AuthexDevLockSdk::checkDevLockSms(const QString& account, const QString& code) {
  return onLoginQueue([&] { return check(account, code, {}); });
}

int AuthexDevLockSdk::checkDevLockSmsSig(const QString& account, const QByteArray& smsSig) {
  return onLoginQueue([&] { return check(account, {}, smsSig); });
}

int AuthexDevLockSdk::openDevLockDirectly(const QString& account) {
  return onLoginQueue([&]() -> int {
    if (!command_.getSppKey().isEmpty()) return check(account, {}, command_.getSppKey());
    authexError("openDevLockDirectly failed, SPPSig=nil");
    return AuthexResult::wrongState;
  });
}

int AuthexDevLockSdk::check(const QString& account, const QString& code, const QByteArray& smsSig) {
  return send(account, Status::checking, "encodeCheckDevLockSms", [&](QByteArray& out) {
    return command_.encodeCheckDevLockSms(account, out, code, smsSig);
  });
}

int AuthexDevLockSdk::closeDevLock(const QString& account) {
  return onLoginQueue([&] {
    return send(account, Status::closing, "closeDevLockSec",
                [&](QByteArray& out) { return command_.closeDevLockSec(account, out); });
  });
}

int AuthexDevLockSdk::setMsgType(uint16_t queryStatus, uint16_t getSms, uint16_t checkSms) {
  return onLoginQueue([&]() -> int {
    if (status_ != Status::idle) return AuthexResult::wrongState;
    command_.wMsgType_QueryStatus = queryStatus;
    command_.wMsgType_GetSms = getSms;
    command_.wMsgType_CheckSms = checkSms;
    return 0;
  });
}

void AuthexDevLockSdk::resetDevLockProcess() {
  authexRunQueue().sync([&] {
    status_ = Status::idle;
    resetChannel();
    command_.resetProtocol();
  });
}

int AuthexDevLockSdk::send(const QString& account, Status next, const char* encoderName,
                           const Encoder& encode) {
  if (status_ != Status::idle) {
    authexWarn("Has in Process, return error");
    return AuthexResult::wrongState;
  }
  if ((next == Status::askingSms || next == Status::checking) && command_.getQuerySig().isEmpty()) {
    authexError("%s failed, QuerySig=nil",
                next == Status::checking ? "checkDevLockSms" : "askDevLockSms");
    return AuthexResult::wrongState;
  }
  command_.head.dwUin = uin_ = DevLockCmd::getUinAccount(account).toUInt();
  QByteArray request;
  if (const int failure = encode(request); failure != 0) {
    authexError("%s FAILED: %d", encoderName, failure);
    return AuthexResult::internalError;
  }
  const int result = channel().sendToAuthexTran(account, appid_, kDevLockRole, request);
  if (result == AuthexResult::sent) status_ = next;
  return result;
}

void AuthexDevLockSdk::tranSuccessWithData(const QByteArray& data) {
  const Status request = std::exchange(status_, Status::idle);
  const auto asked = command_.head.wMsgType;
  base::ByteReader reply(viewOf(data));
  if (command_.decodeDevLockHead(reply) != 0) {
    authexError("decodeDevLockHead failed.\n%s", data);
    return returnDevLockFail(AuthexResult::internalError, "decode head error");
  }
  if (!command_.decodeDevLockTlvList(reply)) {
    authexError("decodeDevLockTlvList failed.\n%s", data);
    return returnDevLockFail(AuthexResult::internalError, "decode pkg content error");
  }
  AuthexErrInfo tips;
  const auto result = command_.getServerResult(tips);
  if (!result) {
    returnDevLockFail(AuthexResult::refused, "security server data not complete(need CommResp)!");
  } else if (*result == kDevLockWrongSmsCode) {
    host_.tell(&Delegate::onCheckSmsCodeFailed, tips);
  } else if (*result != 0) {
    distributeDevLockFail(request, AuthexResult::refused, tips);
  } else if (command_.head.wMsgType != asked) {
    returnDevLockFail(AuthexResult::wrongState,
                      authexFormat("Unknow command=%d", {command_.head.wMsgType}));
  } else {
    succeeded(request);
  }
}

void AuthexDevLockSdk::succeeded(Status request) {
  switch (request) {
    case Status::querying:
      if (const auto detail = getQueryStatusDetail()) {
        return host_.tell(&Delegate::onQueryStatusSucc, detail->dwDevSetup, *detail);
      }
      return returnDevLockFail(AuthexResult::refused,
                               "security server data not complete(need Details)!");
    case Status::askingSms:
      if (const auto sms = command_.getSmsInfo()) {
        return host_.tell(&Delegate::onAskSmsSucc, sms->wAvailMsgCnt, sms->wTimeLimit);
      }
      return returnDevLockFail(AuthexResult::refused,
                               "security server data not complete(need SMSInfo)!");
    case Status::checking:
      return host_.tell(&Delegate::onOpenDevLockSucc);
    case Status::closing:
      AuthexPlatformInfo::shared()->tickets.removeSig("DA2", uin_, appid_);
      return host_.tell(&Delegate::onCloseDevLockSucc);
    case Status::idle:
      return;
  }
}

std::optional<AuthexDevLocStatusInfo> AuthexDevLockSdk::getQueryStatusDetail() const {
  const TlvList& records = command_.devLockTlvList();
  const auto setup = records.find<Tlv_0x3_DevSetupInfo>();
  const auto guide = records.find<Tlv_0xE_MbGuideInfo>();
  if (!setup || !guide) {
    authexError("tlv_setup=%p, tlv_mbguide=%p.", setup != nullptr, guide != nullptr);
    return std::nullopt;
  }
  const auto sent = records.find<Tlv_0x4_MbMobileInfo>();
  const Tlv_0x4_MbMobileInfo phone = sent ? *sent : Tlv_0x4_MbMobileInfo();
  const QString advice = QString::fromUtf8(records.bytes(kGuideTag).constData());
  return AuthexDevLocStatusInfo{.dwDevSetup = setup->dwDevSetup,
                                .cAllowSet = static_cast<int8_t>(setup->cAllowSet),
                                .sProtectInfo = advice.isEmpty() ? setup->sProtectInfo : advice,
                                .sWarnTitle = setup->sWarnTitle,
                                .sWarnMsg = setup->sWarnMsg,
                                .wWarnInfoType = setup->wWarnInfoType,
                                .sWarnInfo = setup->sWarnInfo,
                                .sCountryCode = phone.sCountryCode,
                                .sPhoneNo = phone.sPhoneNo,
                                .dwMbPhoneStatus = phone.dwMbPhoneStatus,
                                .wAvailMsgCnt = phone.wAvailMsgCnt,
                                .wTimeLimit = phone.wTimeLimit,
                                .wMbGuideType = guide->wMbGuideType,
                                .sMbGuideMsg = guide->sMbGuideMsg,
                                .wMbGuideInfoType = guide->wMbGuideInfoType,
                                .sMbGuideInfo = guide->sMbGuideInfo,
                                .sTransferInfo = records.bytes(kTransferTag)};
}

void AuthexDevLockSdk::tranFailed(int code, const QString& msg) {
  const int result = resultOfFailure(code);
  authexError(result == AuthexResult::networkError ? "NetworkError" : "ConnTransError");
  distributeDevLockFail(std::exchange(status_, Status::idle), result,
                        {.wErrorCode = static_cast<uint16_t>(code), .sErrorMsg = msg});
}

void AuthexDevLockSdk::distributeDevLockFail(Status request, int code,
                                             const AuthexErrInfo& error) const {
  switch (request) {
    case Status::querying:
      return host_.tell(&Delegate::onQueryStatusFail, code, error);
    case Status::askingSms: {
      const auto sms = command_.getSmsInfo();
      return host_.tell(&Delegate::onAskSmsFail, code, sms ? sms->wAvailMsgCnt : 0,
                        sms ? sms->wTimeLimit : 0, error);
    }
    case Status::checking:
      return host_.tell(&Delegate::onOpenDevLockFail, code, error);
    case Status::closing:
      return host_.tell(&Delegate::onCloseDevLockFail, code, error);
    case Status::idle:
      return host_.tell(&Delegate::onDevLockFail, code, error);
  }
}

void AuthexDevLockSdk::returnDevLockFail(int code, const QString& text) const {
  host_.tell(&Delegate::onDevLockFail, resultOfFailure(code),
             AuthexErrInfo{.wErrorCode = static_cast<uint16_t>(code), .sErrorMsg = text});
}
