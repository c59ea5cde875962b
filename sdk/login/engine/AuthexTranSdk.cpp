#include "sdk/login/engine/AuthexTranSdk.h"

#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

void AuthexTranSdk::setTranDelegate(std::weak_ptr<AuthexTranCallbackProtocol> delegate) {
  tranDelegate_ = std::move(delegate);
}

AuthexTranSdk::Result AuthexTranSdk::sendToAuthexTran(const QString& account, uint32_t appid,
                                                      uint32_t role, const QByteArray& data,
                                                      bool isECDH) {
  if (const auto refused = refusal(data)) return *refused;
  const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  const auto uin = platform.config.uinOfAccount(account);
  const auto st = uin ? platform.tickets.sigByAppid(*uin, appid, "ST") : std::nullopt;
  if (!st) {
    authexInfo("CAN NOT Sig in Mem for Appid %u %@", appid, account);
    return noTicket;
  }
  return send({.uin = *uin,
               .appid = appid,
               .role = role,
               .type = transportUnderTicket,
               .st = st,
               .data = data,
               .isECDH = isECDH});
}

AuthexTranSdk::Result AuthexTranSdk::sendToAuthexTran(uint32_t appid, uint32_t role,
                                                      const QByteArray& data, bool isECDH) {
  if (const auto refused = refusal(data)) return *refused;
  return send({.appid = appid, .role = role, .data = data, .isECDH = isECDH});
}

std::optional<AuthexTranSdk::Result> AuthexTranSdk::refusal(const QByteArray& data) const {
  if (iInTranProcess_) {
    authexWarn("Has in Tran Process, return error");
    return busy;
  }
  return data.isNull() ? std::optional(notBuilt) : std::nullopt;
}

AuthexTranSdk::Result AuthexTranSdk::send(AuthexTransport::Request request) {
  if (!transport_) transport_ = std::make_shared<AuthexTransport>(weak_from_this());
  request.serverTime = AuthexPlatformInfo::shared()->serverTime();
  const AuthexTransport::Result result = transport_->sendToAuthexTran(request);
  iInTranProcess_ = result == AuthexTransport::sent;
  if (iInTranProcess_) return sent;
  return result == AuthexTransport::noConnection ? noConnection : notBuilt;
}

void AuthexTranSdk::resetTranProcess() {
  if (transport_) transport_->resetTransport();
  iInTranProcess_ = false;
}

std::shared_ptr<AuthexTranCallbackProtocol> AuthexTranSdk::finish() {
  if (!iInTranProcess_) {
    authexInfo("Has Not In tran process");
    return nullptr;
  }
  resetTranProcess();
  return tranDelegate_.lock();
}

void AuthexTranSdk::tranSelfSuccess(const QByteArray& payload) {
  if (const auto client = finish()) client->tranSuccessWithData(payload);
}

void AuthexTranSdk::tranSelfFailed(int result, const QString& message) {
  if (const auto client = finish()) client->tranFailed(result, message);
}
