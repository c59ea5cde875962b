#include "sdk/login/facade/channel/AuthexRegisterSdk.h"

#include "sdk/login/engine/StoringCommands.h"
#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

AuthexRegisterSdk::AuthexRegisterSdk(uint8_t country, uint8_t language, uint32_t appid,
                                     const std::weak_ptr<Delegate>& delegate)
    : RegisterProcess(country, language, appid, 0), host_(delegate) {}

int AuthexRegisterSdk::registerCheckAccount(const QString& account, int type) {
  return onLoginQueue([&]() -> int {
    return isIn(State::idle) ? checkAccount(account, type, type) : AuthexResult::wrongState;
  });
}

int AuthexRegisterSdk::registerSubmitPhoneNo(const QString& phoneNo, const QString& appVer) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle)) return AuthexResult::wrongState;
    if (progress_.type == phone && progress_.account != phoneNo) {
      authexWarn("phone %@ and account %@ is not the same", phoneNo, progress_.account);
      return AuthexResult::wrongState;
    }
    const auto command = std::make_shared<RegisterCmd_0x1>();
    command->appName = AuthexPlatformInfo::shared()->device.appMainBundleIndentify;
    return submitPhone(command, phoneNo, appVer);
  });
}

int AuthexRegisterSdk::registerCheckPicCode(const QString& code, uint8_t type) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::needsPicture) || !hasToken()) return AuthexResult::wrongState;
    const auto command = following<RegisterCmd_0x2>();
    command->picSigData = progress_.command->picSigData;
    command->verifyCode = code;
    command->cType = type;
    return send(command, State::needsPicture);
  });
}

int AuthexRegisterSdk::registerCheckUpSmsState(const QString& phoneNo) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::awaitsUpSms) || !hasToken()) return AuthexResult::wrongState;
    const auto command = following<RegisterCmd_0x3>();
    command->phoneNo = phoneNo;
    return send(command, State::awaitsUpSms);
  });
}

int AuthexRegisterSdk::registerGetAccount(const QString& password) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle) || !hasToken()) return AuthexResult::wrongState;
    const auto command = following<RegisterCmd_0x6>();
    command->cLang = language_;
    command->msgCode = progress_.smsCode;
    command->userPwd = password;
    command->regAccount = progress_.account;
    command->cForceFlag = static_cast<uint8_t>(progress_.type);
    return send(command, State::submitting);
  });
}

void AuthexRegisterSdk::tranSuccessWithData(const QByteArray& data) {
  if (!progress_.command) return;
  RegisterCmd& response = *progress_.command;
  progress_.state = State::idle;
  if (response.decode(data) != 0) {
    return host_.tell(&Delegate::regFailed, AuthexResult::internalError, QString());
  }
  const auto isKnown = [&] {
    switch (response.wCmd) {
      case 0x5:
        return smsCodeChecked(response);
      case 0x6:
        return accountAnswered(static_cast<RegisterAccountCmd&>(response));
      case 0x7:
        return accountChecked(static_cast<RegisterCmd_0x7&>(response));
      default:
        return phoneAnswered(response);
    }
  };
  if (!isKnown()) host_.tell(&Delegate::regFailed, AuthexResult::refused, response.noticeInfo);
}

void AuthexRegisterSdk::tranFailed(int, const QString&) {
  progress_.state = State::idle;
  host_.tell(&Delegate::regFailed, AuthexResult::refused, QString());
}

bool AuthexRegisterSdk::accountChecked(const RegisterCmd_0x7& response) {
  const uint8_t reply = response.cReplayCode;
  if (reply != 0 && reply != 1 && reply != 5) return false;
  progress_.account = response.queryStr;
  if (reply == 0) {
    host_.tell(&Delegate::regStep0_secc);
  } else {
    host_.tell(&Delegate::regStep0_accountFailed, response.noticeInfo, reply == 1 ? 22 : 21);
  }
  return true;
}

bool AuthexRegisterSdk::phoneAnswered(const RegisterCmd& response) {
  const auto* upSms = dynamic_cast<const RegisterCmd_0x3*>(&response);
  const auto* resend = dynamic_cast<const RegisterCmd_0x4*>(&response);
  switch (response.cReplayCode) {
    case RegisterCmd::success:
      if (upSms) progress_.smsCode = upSms->msgCode;
      host_.tell(&Delegate::regStep1_secc, response.returnInfo);
      return true;
    case RegisterCmd::needPicture:
      progress_.state = State::needsPicture;
      host_.tell(&Delegate::regStep1_needPic, response.picData);
      return true;
    case RegisterCmd::needUpSms:
      progress_.state = State::awaitsUpSms;
      host_.tell(&Delegate::regStep1_upSms, response.upSmsNo, response.upSmsMsg);
      return true;
    case RegisterCmd::needWebPage:
      host_.tell(&Delegate::regStep1_jumpUrl, response.jumpUrl);
      return true;
    case RegisterCmd::smsNotArrived:
      if (!upSms) return false;
      progress_.state = State::awaitsUpSms;
      host_.tell(&Delegate::regStep1_notRecvUpSms, upSms->wNextCheckTime, upSms->wTotalTimeOver);
      return true;
    case RegisterCmd::resendTooEarly:
      if (!resend) return false;
      host_.tell(&Delegate::regStep1_nextResentTime, resend->wNextResendTime,
                 resend->wTotalTimeOver);
      return true;
    default:
      return false;
  }
}

bool AuthexRegisterSdk::smsCodeChecked(const RegisterCmd& response) {
  if (response.cReplayCode == RegisterCmd::success) {
    host_.tell(&Delegate::regStep2_secc);
    return true;
  }
  if (response.cReplayCode != wrongSmsCode) return false;
  host_.tell(&Delegate::regStep2_codeFailed, response.noticeInfo);
  return true;
}

bool AuthexRegisterSdk::accountAnswered(const RegisterAccountCmd& response) {
  if (isPasswordRefusal(response.cReplayCode)) {
    host_.tell(&Delegate::regStep3_pwdFailed, response.noticeInfo);
    return true;
  }
  if (response.cReplayCode != RegisterCmd::success) return false;
  const QString account =
      progress_.type != none ? progress_.account : QString::number(response.llUin);
  AuthexPlatformInfo::shared()->config.setKsidToConfig(response.freeSigData, account);
  host_.tell(&Delegate::regStep3_secc, account, response.userPwd);
  return true;
}
