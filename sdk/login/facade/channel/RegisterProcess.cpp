#include "sdk/login/facade/channel/RegisterProcess.h"

#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint32_t kRegisterRole = 95;

}  // namespace

RegisterProcess::RegisterProcess(uint8_t country, uint8_t language, uint32_t appid,
                                 uint16_t commandVersion)
    : appid_(appid), language_(language), commandVersion_(commandVersion), country_(country) {}

void RegisterProcess::setCountry(uint8_t country, uint8_t language) {
  authexRunQueue().sync([&] {
    country_ = country;
    language_ = language;
  });
}

void RegisterProcess::setPicType(uint8_t type) {
  authexRunQueue().sync([&] { picType_ = type; });
}

void RegisterProcess::resetRegProcess() {
  authexRunQueue().sync([&] {
    progress_ = {};
    resetChannel();
  });
}

QString RegisterProcess::phoneNoForReg() const {
  return onLoginQueue([&] { return progress_.phone; });
}

int RegisterProcess::registerResendSms() {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle) || !hasToken()) return AuthexResult::wrongState;
    return send(following<RegisterCmd_0x4>(), State::resending);
  });
}

int RegisterProcess::registerSubmitSmsCode(const QString& code) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle) || !hasToken()) return AuthexResult::wrongState;
    const auto command = following<RegisterCmd_0x5>();
    command->msgCode = progress_.smsCode = code;
    return send(command, State::submitting);
  });
}

bool RegisterProcess::isIn(State needed) const {
  if (progress_.state != needed) authexWarn("Has in Process, return error");
  return progress_.state == needed;
}

bool RegisterProcess::hasToken() const {
  const bool has = progress_.command && !progress_.command->tokenData.isEmpty();
  if (!has) authexWarn("Token error, return error");
  return has;
}

int RegisterProcess::send(const std::shared_ptr<RegisterCmd>& command, State next) {
  command->wVer = commandVersion_;
  QByteArray request;
  if (command->encode(request) != 0) return AuthexResult::internalError;
  const int result = channel().sendToAuthexTranECDH(0, kRegisterRole, request);
  if (result == AuthexResult::sent) {
    progress_.command = command;
    progress_.state = next;
  }
  return result;
}

int RegisterProcess::checkAccount(const QString& account, int type, int queryType) {
  const auto command = std::make_shared<RegisterCmd_0x7>();
  command->cQueryType = static_cast<uint8_t>(queryType);
  command->queryStr = account;
  command->dwAppid = appid_;
  progress_.phone = account;
  progress_.type = type;
  return send(command, State::checkingAccount);
}

int RegisterProcess::submitPhone(const std::shared_ptr<RegisterCmd_0x1>& command,
                                 const QString& phoneNo, const QString& appVer) {
  if (progress_.type != none && progress_.account.isEmpty()) {
    authexWarn("check phone and ID account fail");
    return AuthexResult::wrongState;
  }
  if (progress_.phone.isNull()) progress_.phone = phoneNo;
  command->phoneNo = phoneNo;
  command->appVer = appVer;
  command->osVer = AuthexPlatformInfo::shared()->device.iosVer;
  command->cCountry = country_;
  command->cLang = language_;
  command->cSigType = picType_;
  command->dwAppid = appid_;
  return send(command, State::phoneSubmitted);
}
