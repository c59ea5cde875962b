#include "sdk/login/facade/channel/AuthexRegisterSdk_v2.h"

#include "platform/foundation/text/Query.h"
#include "platform/foundation/text/Text.h"
#include "sdk/login/engine/StoringCommands.h"
#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint16_t kCommandVersion = 2;

enum PhoneItem {
  lastAccount = 2,
  lastTgt = 3,
  deviceGuid = 4,
  verification = 6,
  registerFlags = 7
};

/// What helps the server to tell a person from a machine.
void addItems(RegisterCmd_0xa& command, uint32_t appid, const QString& verifyCodeSig) {
  const auto& platform = AuthexPlatformInfo::shared();
  const auto last = platform->config.uinOfAccount(platform->loginUsers.lastLoginUserAccount());
  if (const auto tgt = last ? platform->tickets.sigByAppid(*last, appid, "TGT") : std::nullopt) {
    command.setTlv(lastAccount, QByteArray::number(*last));
    if (!tgt->sig.isEmpty()) command.setTlv(lastTgt, tgt->sig);
  }
  command.setTlv(deviceGuid, platform->guid());
  const uint8_t kind = verifyCodeSig.isNull() ? 1 : 2;
  command.setTlv(verification, Fields::write(uint8_t{kind}, QString(verifyCodeSig)));
  command.setTlv(registerFlags, Fields::write(uint32_t{1}));
}

}  // namespace

AuthexRegisterSdk_v2::AuthexRegisterSdk_v2(uint8_t country, uint8_t language, uint32_t appid,
                                           const std::weak_ptr<Delegate>& delegate)
    : RegisterProcess(country, language, appid, kCommandVersion), host_(delegate) {}

int AuthexRegisterSdk_v2::registerCheckAccount(const QString& account, int type) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle)) return AuthexResult::wrongState;
    if (type == email && !checkEmailFormat(account)) return kMalformedEmail;
    return checkAccount(account, type, type == numberByPhone || type == numberOnly ? phone : type);
  });
}

int AuthexRegisterSdk_v2::registerSubmitPhoneNo(const QString& phoneNo, const QString& appName,
                                                const QString& appVer,
                                                const QString& verifyCodeSig) {
  return onLoginQueue([&]() -> int {
    if (progress_.state != State::phoneRefused && !isIn(State::idle)) {
      return AuthexResult::wrongState;
    }
    const auto command = std::make_shared<RegisterCmd_0xa>();
    command->appName = appName;
    addItems(*command, appid_, verifyCodeSig);
    return submitPhone(command, phoneNo, appVer);
  });
}

int AuthexRegisterSdk_v2::registerCheckUpSmsState(const QString& phoneNo) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::awaitsUpSms) || !hasToken()) return AuthexResult::wrongState;
    const auto command = following<RegisterCmd_0x3>();
    command->phoneNo = phoneNo;
    command->upSmsMsg = progress_.command->upSmsMsg;
    return send(command, State::awaitsUpSms);
  });
}

std::shared_ptr<RegisterAccountCmd> AuthexRegisterSdk_v2::accountCommand() const {
  const auto& platform = AuthexPlatformInfo::shared();
  const auto command = following<RegisterCmd_0x6>();
  command->cLang = language_;
  command->msgCode = progress_.smsCode;
  command->regAccount = progress_.account;
  command->cForceFlag = static_cast<uint8_t>(progress_.type);
  command->appUrl = appUrl_;
  command->userNick = userNick_;
  command->mGuid = platform->guid();
  command->appName = platform->device.appMainBundleIndentify;
  command->dwOpenDevLockFlag = devLockFlag_;
  return command;
}

int AuthexRegisterSdk_v2::registerGetAccount(const QString& password, std::optional<int> type) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle)) return AuthexResult::wrongState;
    const auto command = accountCommand();
    if (progress_.smsCode.isNull()) command->tokenData.clear();
    if (type) command->cForceFlag = static_cast<uint8_t>(*type);
    command->userPwd = password;
    return send(command, State::submitting);
  });
}

int AuthexRegisterSdk_v2::registerGetSmsVerifyLoginAccount(uint32_t subAppid) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle) || !hasToken()) return AuthexResult::wrongState;
    const auto command = accountCommand();
    command->cSmsVerifyLoginFlag = 1;
    command->dwSubAppid = subAppid;
    command->mPassWord = AuthexRandPasswd(16);
    if (command->mPassWord.isEmpty()) return AuthexResult::internalError;
    AuthexPlatformInfo::shared()->config.clearNameToUin(PhoneNoConvert(progress_.account));
    return send(command, State::submitting);
  });
}

bool AuthexRegisterSdk_v2::registerEmailHandleOpenURL(const platform::Url& url) {
  if (url.host() != "reg_end") {
    authexWarn("url host is %@, return NO", url.host());
    return false;
  }
  const auto query = platform::parseQuery(url.query());
  const QString uin = query["uin"];
  const QString address = query["email"];
  if (uin.isNull() || address.isNull()) {
    authexWarn("url uin %@, email %@,  return NO", uin, address);
    return false;
  }
  return onLoginQueue([&] {
    const auto command = std::dynamic_pointer_cast<RegisterAccountCmd>(progress_.command);
    if (!command) {
      authexWarn("regNowCmd is not RegisterCmd_0x6 return NO");
      return false;
    }
    if (command->cReplayCode != RegisterCmd::success || progress_.type != email) {
      authexWarn("regNowCmd.cReplayCode %u, regType %u,  return NO", command->cReplayCode,
                 progress_.type);
      return false;
    }
    host_.tell(&Delegate::regGetAcctount_secc, address, uin, command->userPwd);
    return true;
  });
}

void AuthexRegisterSdk_v2::setAppUrl(const QString& url) {
  authexRunQueue().sync([&] { appUrl_ = url; });
}

void AuthexRegisterSdk_v2::setUserNick(const QString& nick) {
  authexRunQueue().sync([&] { userNick_ = nick; });
}

void AuthexRegisterSdk_v2::setRegDevLockFlag(uint32_t flag) {
  authexRunQueue().sync([&] { devLockFlag_ = flag; });
}

bool AuthexRegisterSdk_v2::checkEmailFormat(const QString& text) {
  return platform::matches(text, R"(\A[A-Z0-9a-z._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,4}\z)");
}

void AuthexRegisterSdk_v2::tranSuccessWithData(const QByteArray& data) {
  if (!progress_.command) return;
  RegisterCmd& response = *progress_.command;
  progress_.state = State::idle;
  endRepeats();
  if (response.decode(data) != 0) {
    return host_.tell(&Delegate::regFailed, AuthexResult::internalError, QString());
  }
  const auto isKnown = [&] {
    switch (response.wCmd) {
      case 0x3:
        return upSmsChecked(static_cast<RegisterCmd_0x3&>(response));
      case 0x5:
        return smsCodeChecked(response);
      case 0x6:
        return accountAnswered(static_cast<RegisterAccountCmd&>(response));
      case 0x7:
        return accountChecked(static_cast<RegisterCmd_0x7&>(response));
      default:
        return smsRequested(response);
    }
  };
  if (!isKnown()) host_.tell(&Delegate::regFailed, AuthexResult::refused, response.noticeInfo);
}

void AuthexRegisterSdk_v2::tranFailed(int code, const QString& msg) {
  const State state = std::exchange(progress_.state, State::idle);
  if (mayRepeatAfter(code) && progress_.command && send(progress_.command, state) == 0) return;
  endRepeats();
  host_.tell(&Delegate::regFailed, resultOfFailure(code), msg);
}

bool AuthexRegisterSdk_v2::accountChecked(const RegisterCmd_0x7& response) {
  progress_.account = response.queryStr;
  const uint8_t reply = response.cReplayCode;
  if (reply == 0 || reply == 2) {
    host_.tell(&Delegate::regCheck_secc, reply == 0);
    return true;
  }
  if (reply != 1 && reply != 3 && reply != 5) return false;
  host_.tell(
      &Delegate::regCheck_accountFailedWithErrInfo, reply != 3,
      AuthexErrInfo{
          .wErrorCode = reply, .sErrorMsg = response.noticeInfo, .sErrorAdd = response.bindingUin});
  return true;
}

bool AuthexRegisterSdk_v2::smsRequested(RegisterCmd& response) {
  switch (response.cReplayCode) {
    case RegisterCmd::success:
      host_.tell(&Delegate::regReqSmsCode_secc, response.returnInfo);
      return true;
    case RegisterCmd::needUpSms:
      askForUpSms(response);
      return true;
    case RegisterCmd::needWebPage:
      host_.tell(&Delegate::regReqFailed_jumpUrl, response.jumpUrl, response.noticeInfo);
      return true;
    case RegisterCmd::resendTooEarly: {
      const auto* resend = dynamic_cast<RegisterCmd_0x4*>(&response);
      host_.tell(&Delegate::regReqSmsCode_nextResentTime, resend ? resend->wNextResendTime : 0,
                 resend ? resend->wTotalTimeOver : 0);
      return true;
    }
    case RegisterCmd::needOtherWebPage:
    case RegisterCmd::refused:
      phoneRefused(response);
      return true;
    default:
      return false;
  }
}

void AuthexRegisterSdk_v2::askForUpSms(RegisterCmd& response) {
  progress_.state = State::awaitsUpSms;
  progress_.smsCode = response.upSmsMsg;
  const auto delegate = host_.lock();
  if (response.wCmd == 0xa && delegate && delegate->takesUpSmsWithJsonData()) {
    return host_.tell(&Delegate::regReqSmsCode_needUpSmsWithJsonData, response.upSmsNo,
                      response.upSmsMsg, response.jsonData);
  }
  response.upSmsMsg = AuthexRandIntStr(6);
  host_.tell(&Delegate::regReqSmsCode_needUpSms, response.upSmsNo, response.upSmsMsg);
}

void AuthexRegisterSdk_v2::phoneRefused(const RegisterCmd& response) {
  const auto delegate = host_.lock();
  if (!delegate || !delegate->takesErrInfo()) {
    return host_.tell(&Delegate::regFailed, AuthexResult::internalError, response.noticeInfo);
  }
  if (response.cReplayCode == RegisterCmd::needOtherWebPage) progress_.state = State::phoneRefused;
  host_.tell(&Delegate::regFailedWithErrInfo, response.cReplayCode,
             AuthexErrInfo{.wErrorCode = response.cReplayCode,
                           .sErrorMsg = response.noticeInfo,
                           .sErrorAdd = response.jumpUrl});
}

bool AuthexRegisterSdk_v2::upSmsChecked(const RegisterCmd_0x3& response) {
  switch (response.cReplayCode) {
    case RegisterCmd::success:
      host_.tell(&Delegate::regCheckUpSms_secc);
      return true;
    case RegisterCmd::needWebPage:
      host_.tell(&Delegate::regReqFailed_jumpUrl, response.jumpUrl, response.noticeInfo);
      return true;
    case RegisterCmd::smsNotArrived:
      progress_.state = State::awaitsUpSms;
      host_.tell(&Delegate::regCheckUpSms_notRecv, response.wNextCheckTime,
                 response.wTotalTimeOver);
      return true;
    case wrongSmsCode:
      host_.tell(&Delegate::regCheckUpSms_codeFailed, response.noticeInfo);
      return true;
    default:
      return false;
  }
}

bool AuthexRegisterSdk_v2::smsCodeChecked(const RegisterCmd& response) {
  switch (response.cReplayCode) {
    case RegisterCmd::success:
      host_.tell(&Delegate::regCheckSmsCode_secc);
      return true;
    case RegisterCmd::needWebPage:
      host_.tell(&Delegate::regReqFailed_jumpUrl, response.jumpUrl, response.noticeInfo);
      return true;
    case wrongSmsCode:
      host_.tell(&Delegate::regCheckSmsCode_codeFailed, response.noticeInfo);
      return true;
    default:
      return false;
  }
}

bool AuthexRegisterSdk_v2::accountAnswered(const RegisterAccountCmd& response) {
  if (isPasswordRefusal(response.cReplayCode)) {
    host_.tell(&Delegate::regGetAcctount_pwdFailed, response.noticeInfo);
    return true;
  }
  if (response.cReplayCode != RegisterCmd::success) return false;

  const int type = progress_.type;
  const QString number = QString::number(response.llUin);
  AuthexPlatformInfo::shared()->config.setKsidToConfig(response.freeSigData,
                                                       type == email ? progress_.account : number);
  if (type == email) {
    host_.tell(&Delegate::regEmailActivation_secc, response.jumpEmailUrl);
    return true;
  }
  const bool hasName = type != none && type != numberByPhone && type != numberOnly;
  host_.tell(&Delegate::regGetAcctount_secc, hasName ? progress_.account : number, number,
             response.userPwd);
  if (type == phone) host_.tell(&Delegate::regPhoneNoActivation_secc, response.msgValidSig);
  return true;
}
