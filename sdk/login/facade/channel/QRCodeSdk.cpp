#include "sdk/login/facade/channel/QRCodeSdk.h"

#include "base/Process.h"
#include "platform/foundation/text/Query.h"
#include "platform/foundation/text/Text.h"
#include "platform/foundation/text/Url.h"
#include "sdk/login/engine/DeviceTlvs.h"
#include "sdk/login/engine/StoringCommands.h"
#include "sdk/login/facade/AuthexResult.h"
#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint32_t kQRCodeRole = 114;
constexpr uint8_t kDatabase = 3;
constexpr qsizetype kLongestKey = 63;
constexpr int kHighestUploadTag = 64;
/// What every verification asks for.
constexpr uint16_t kUsualTags[] = {3, 5, 20};

enum VerifyItem { bundleId = 9, deviceProof = 12, pushSig = 17, verifyFlags = 102 };

QString queryValue(const QString& link, const QString& name) {
  return platform::parseQuery(platform::Url(link).query())[name];
}

AuthexWordingKey wordingOfRefusal(uint8_t result) {
  switch (result) {
    case 0x30:
      return kWordingQrNotConformed;
    case 0x11:
      return kWordingQrTimeExpired;
    case 0x10:
      return kWordingLoginFailedSoTry;
    default:
      return kWordingRefressh;
  }
}

}  // namespace

std::optional<QByteArray> QRCodeSdk::parseQRCode(const QString& scanned) {
  const QString prefix = base::shared<LoginDeployment>()->text("login.qr.prefix");
  if (prefix.isEmpty() || !scanned.contains(prefix)) return std::nullopt;
  const QByteArray key = queryValue(scanned, "k").toUtf8();
  authexInfo("scanKey = %@", key);
  const bool fits = !key.isEmpty() && key.size() <= kLongestKey;
  const auto signature = fits ? authex_base64_decode_url(key) : std::nullopt;
  if (!signature) authexWarn("base64_decode_url error, iRet = %d", -1);
  return signature;
}

uint32_t QRCodeSdk::getAppidByLoginQRCode(const QString& scanned) {
  return static_cast<uint32_t>(platform::integerValue(queryValue(scanned, "f")));
}

int QRCodeSdk::getQRPic(uint32_t appid, uint32_t subAppid, const std::optional<QRParams>& params) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle)) return AuthexResult::wrongState;
    const auto command = std::make_shared<QRCodeCmd_0x31>();
    command->dwAppid = appid;
    TlvList& records = command->reqTlvList;
    records.add<QRCodeTlv_22>() = qrApplicationTlv(appid, subAppid);
    if (params) records.add<QRCodeTlv_27>().qrParams = *params;
    if (params && !params->qrPushSig.isEmpty()) records.addBytes(pushSig, params->qrPushSig);
    records.add<QRCodeTlv_29>();
    records.add<QRCodeTlv_31>() = qrSystemTlv();
    records.addBytes(verifyFlags, Fields::write(uint32_t{1}));
    return send(command, State::fetching);
  });
}

int QRCodeSdk::queryQRconfirm(uint32_t appid) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::idle)) return AuthexResult::wrongState;
    const auto command = std::make_shared<QRCodeCmd_0x12>();
    command->dwAppid = appid;
    command->qrSig = AuthexPlatformInfo::shared()->pending.qrSig;
    if (!command->qrSig.isEmpty()) return send(command, State::querying);
    authexError("no qrSig");
    return AuthexResult::internalError;
  });
}

int QRCodeSdk::verifyQRCode(const QString& scanned, const QString& account, uint32_t appid) {
  return onLoginQueue([&]() -> int {
    // A user may decline to confirm one code and scan another.
    if (iQRCodeState_ != State::verified && !isIn(State::idle)) return AuthexResult::wrongState;
    const auto signature = parseQRCode(scanned);
    if (!signature) return kNoLoginCode;
    const auto& platform = AuthexPlatformInfo::shared();
    const auto uin = platform->config.uinOfAccount(account);
    const auto tgt = uin ? platform->tickets.sigByAppid(*uin, appid, "TGT") : std::nullopt;
    if (!tgt) return AuthexResult::internalError;
    iQRCodeState_ = State::idle;
    accountUin_ = *uin;
    accountTGTSig_ = *tgt;

    const auto command = std::make_shared<QRCodeCmd_0x13>();
    fillScanner(*command, *signature);
    command->guid = platform->guid();
    command->setTlv(bundleId, platform->device.appMainBundleIndentify.toUtf8());
    command->setTlv(deviceProof, platform->generateSecGUID_DA1(*uin, tgt->dwAppid, 1));
    for (const uint16_t tag : kUsualTags) command->addReqTlv(tag);
    for (const uint16_t tag : wantedTags_.awTlvFieled) command->addReqTlv(tag);
    return send(command, State::verifying);
  });
}

int QRCodeSdk::confirmQRCode(const QString& scanned, int tag, const QByteArray& data) {
  return onLoginQueue([&]() -> int {
    if (!isIn(State::verified)) return AuthexResult::wrongState;
    const auto signature = parseQRCode(scanned);
    if (!signature) return kNoLoginCode;
    const auto command = std::make_shared<QRCodeCmd_0x14>();
    fillScanner(*command, *signature);
    command->reqTlvDataDic = uploadTlvDataDic_;
    if (tag >= 1 && tag < kHighestUploadTag) command->setTlv(tag, data);
    if (AuthexPlatformInfo::shared()->pending.needWta1 == 1) addPasswordTicket(*command);
    const int result = send(command, State::confirming);
    if (result == AuthexResult::sent) uploadTlvDataDic_.clear();
    return result;
  });
}

void QRCodeSdk::fillScanner(QRScannerCmd& command, const QByteArray& signature) const {
  command.dwAppid = accountTGTSig_.dwAppid;
  command.ddwUin = accountUin_;
  command.qrCodeSig = signature;
  command.clientSt = accountTGTSig_.sig;
}

void QRCodeSdk::addPasswordTicket(QRScannerCmd& command) const {
  authexInfo("TV scan");
  const auto& platform = AuthexPlatformInfo::shared();
  command.setTlv(QRCodeTlv_22::kTag, qrApplicationTlv(accountTGTSig_.dwAppid).getV());
  command.setTlv(QRCodeTlv_29::kTag, QRCodeTlv_29().getV());
  const auto tgtgt =
      platform->decodeUserPwdSigData(platform->config.pwdSigUser(accountUin_), accountUin_);
  if (!tgtgt) return authexError("TGTGTSig nil");
  platform->pending.scan_A1Key = tgtgt->sigKey;
  command.setTlv(QRCodeTlv_24::kTag, tgtgt->sig);
  command.setTlv(QRCodeTlv_25::kTag, platform->config.noPicSigUser(accountUin_));
}

bool QRCodeSdk::addVryQRReqTlv(uint16_t tag) {
  return onLoginQueue([&] {
    const size_t taken = wantedTags_.awTlvFieled.size() + std::size(kUsualTags);
    return taken < QRWantedTags::kMost && wantedTags_.addReqTlv(tag);
  });
}

void QRCodeSdk::clearVryQRReqTlv() {
  authexRunQueue().sync([&] { wantedTags_ = {}; });
}

bool QRCodeSdk::addConfirmUploadTlv(uint16_t tag, const QByteArray& data) {
  if (tag < 1 || tag > kHighestUploadTag || data.isNull()) return false;
  authexRunQueue().sync([&] { uploadTlvDataDic_.insert(tag, data); });
  return true;
}

QByteArray QRCodeSdk::getVerifyTlvDataBy(uint16_t tag) const {
  return onLoginQueue([&] {
    const auto response = std::dynamic_pointer_cast<QRVerifyCmd>(qrCodeCmd_);
    return response ? response->rspTlvDataDic.value(tag) : QByteArray();
  });
}

QByteArray QRCodeSdk::getQueryTlvDataBy(uint16_t tag) const {
  return onLoginQueue([&] {
    const auto response = std::dynamic_pointer_cast<QRQueryCmd>(qrCodeCmd_);
    if (!response) authexError("getQueryTlvDataBy qrCodeCmd=%@", qrCodeCmd_ ? qrCodeCmd_->wCmd : 0);
    return response ? response->rspTlvList.value(tag) : QByteArray();
  });
}

bool QRCodeSdk::isIn(State needed) const {
  if (iQRCodeState_ != needed) authexWarn("Has in Process, return error");
  return iQRCodeState_ == needed;
}

int QRCodeSdk::send(const std::shared_ptr<QRCodeCmd>& command, State next) {
  command->stCldPkgHead.ddwUin = command->ddwUin;
  command->stDBPkgHead.dwClientIP = AuthexPlatformInfo::shared()->device.clientIp;
  command->stDBPkgHead.cDbID = kDatabase;
  QByteArray request;
  if (command->encode(request) != 0) return AuthexResult::internalError;
  const bool isScanner = next == State::verifying || next == State::confirming;
  const int result = isScanner
                         ? channel().sendToAuthexTran(QString::number(accountUin_),
                                                      command->dwAppid, kQRCodeRole, request)
                         : channel().sendToAuthexTranECDH(command->dwAppid, kQRCodeRole, request);
  if (result == AuthexResult::sent) {
    qrCodeCmd_ = command;
    iQRCodeState_ = next;
  }
  return result;
}

void QRCodeSdk::tranSuccessWithData(const QByteArray& data) {
  const State state = std::exchange(iQRCodeState_, State::idle);
  endRepeats();
  if (qrCodeCmd_->decode(data) != 0) {
    return host_.tell(&QRCodeDelegate::qrCodeFailed, AuthexResult::internalError, QString());
  }
  if (state == State::fetching) fetched(static_cast<QRCodeCmd_0x31&>(*qrCodeCmd_));
  if (state == State::querying) queried(static_cast<QRQueryCmd&>(*qrCodeCmd_));
  if (state == State::verifying) verified(static_cast<QRVerifyCmd&>(*qrCodeCmd_));
  if (state == State::confirming) confirmed(static_cast<QRConfirmCmd&>(*qrCodeCmd_));
}

void QRCodeSdk::tranFailed(int code, const QString& msg) {
  const State state = std::exchange(iQRCodeState_, State::idle);
  const bool usesEcdh = state == State::fetching || state == State::querying;
  if (usesEcdh && mayRepeatAfter(code) && send(qrCodeCmd_, state) == AuthexResult::sent) return;
  endRepeats();
  host_.tell(&QRCodeDelegate::qrCodeFailed, resultOfFailure(code), msg);
}

void QRCodeSdk::fetched(const QRCodeCmd_0x31& response) {
  const bool isPushed = response.cResult == QRCodeCmd_0x31::kPushed;
  if (response.cResult != 0 && !isPushed) {
    return host_.tell(&QRCodeDelegate::showQrPic_failed, response.cResult, response.errMsg);
  }
  AuthexPlatformInfo::shared()->pending.qrSig = response.qrSig;
  host_.tell(isPushed ? &QRCodeDelegate::showQrPic_succWithPush : &QRCodeDelegate::showQrPic_succ,
             response.qrPicData, response.dwExpireTime, response.wQueryTime);
}

void QRCodeSdk::queried(const QRQueryCmd& response) {
  if (response.cResult == 0) return host_.tell(&QRCodeDelegate::auth_succ, response.ddwUin);
  host_.tell(&QRCodeDelegate::auth_failed, response.cResult, response.errMsg);
}

void QRCodeSdk::verified(const QRVerifyCmd& response) {
  if (response.cResult == 0) {
    iQRCodeState_ = State::verified;
    return host_.tell(&QRCodeDelegate::qrCodeVerify_succ, response.dwStTime, response.appName);
  }
  host_.tell(
      &QRCodeDelegate::qrCodeVerify_failed, AuthexResult::refused,
      response.errMsg.isEmpty() ? wording(wordingOfRefusal(response.cResult)) : response.errMsg);
}

void QRCodeSdk::confirmed(const QRConfirmCmd& response) {
  if (response.cResult == 0) {
    authexInfo("0x14 return ok");
    return host_.tell(&QRCodeDelegate::qrCodeConfirm_succ, response.dwStTime, response.appName);
  }
  authexError("0x14 return error,cResult=%d", response.cResult);
  host_.tell(&QRCodeDelegate::qrCodeConfirm_failed, AuthexResult::refused, response.errMsg);
}
