#include "sdk/link/request/IdentityRequests.h"

#include <algorithm>

#include "base/Clock.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"

using namespace NEWZMF_SERVICE;
using Info = QelLoginInfoType;

namespace {

/// `lifetime` seconds from now, as texts of login information have it.
std::string expiry(int64_t lifetime) {
  return std::to_string(base::clock().wallSeconds() + lifetime);
}

}  // namespace

void QelGetUidCallback::didRequestTimeout() {
  didGetUidFail(BuildErrorInfo(QelErrorCode::RequestTimeout));
}
void QelGetWidCallback::didRequestTimeout() {
  didGetWidFail(BuildErrorInfo(QelErrorCode::RequestTimeout));
}
void QelGetTokenCallback::didRequestTimeout() {
  didGetTokenFail(BuildErrorInfo(QelErrorCode::RequestTimeout));
}

// ---- Uids.

QelUidRequest::QelUidRequest(int64_t number, QelContext* context)
    : QelReportingRequest(number, context) {
  timeout = std::chrono::seconds(60);
  forceRetryCount = 2;
}

QelGetUidRequest::QelGetUidRequest(int64_t number, QelContext* context)
    : QelUidRequest(number, context) {
  command = "qel.getuid";
  encryptType = QelEncryptTypeB2;
}

void QelGetUidRequest::buildBusiData() {
  QelCmdGetUidByBusiIdReq request;
  request.busiId = loginInfo(Info::OAuthCode);
  if (request.busiId.empty()) {
    request.busiId = loginInfo(Info::OpenId);
    request.idType = !request.busiId.empty();
  }
  request.serverData = loginInfo(Info::ExtraData);
  packBusiness(request, "QelCmdGetUidByBusiIdReq");
}

void QelGetUidRequest::handleResponse(Response& response) {
  QelCmdGetUidByBusiIdRsp account;
  if (!readBusiness(response, account, "QelCmdGetUidByBusiIdRsp")) return;
  const bool lacksUid = account.isRegister == 1 && account.uid.empty();
  if (account.openid.empty() || account.refreshtoken.empty() || account.b2Rsp.B2.empty() ||
      account.b2Rsp.GTKEY_B2.empty() || lacksUid) {
    qelError()(
        "[GetUidRequest] openid size = %zu, refreshtoken size = %zu, B2 size = %zu, GTKEY_B2 size "
        "= %zu, isRegister = %d, uid = %s",
        account.openid.size(), account.refreshtoken.size(), account.b2Rsp.B2.size(),
        account.b2Rsp.GTKEY_B2.size(), account.isRegister, account.uid.c_str());
    fail(QelErrorCode::NoBusinessData);
    return;
  }
  qelDebug()("finally, get uid success. uid = %s, openid size = %zu, refreshtoken size = %zu",
             account.uid.c_str(), account.openid.size(), account.refreshtoken.size());
  const UserInfo& user = account.userInfo;
  info_ = {
      {Info::IsRegister, std::to_string(account.isRegister)},
      {Info::OpenId, account.openid},
      {Info::Uid, account.uid},
      {Info::RefreshToken, account.refreshtoken},
      {Info::TokenExpireTime, expiry(account.expiresIn)},
      {Info::B2, account.b2Rsp.B2},
      {Info::B2Key, account.b2Rsp.GTKEY_B2},
      {Info::AccessToken, account.accesstoken},
      {Info::AccessTokenExpireTime, expiry(account.accesstokenExpiresIn)},
      {Info::ProfileByte, std::to_string(user.profileByte)},
  };
  int32_t profile = static_cast<int32_t>(Info::Profile0);
  for (const std::string& text :
       {user.profile0, user.profile1, user.profile2, user.profile3, user.profile4, user.profile5}) {
    info_[static_cast<Info>(profile++)] = text;
  }
  if (!account.serverData.empty()) info_[Info::ExtraData] = account.serverData;
  reportSuccess();
}

std::string QelGetUidRequest::reportName() const {
  const auto current = login();
  return current ? current->commandNames().getUidLogCmd : command;
}

QelGetAnonymUidRequest::QelGetAnonymUidRequest(int64_t number, QelContext* context)
    : QelUidRequest(number, context) {
  command = "qel.getanonymousuid";
  encryptType = QelEncryptTypeFixedKey;
}

void QelGetAnonymUidRequest::buildBusiData() {
  packBusiness(QelCmdGetAnonymousUidBusiReq{agreement_.publicKey(), loginInfo(Info::ExtraData)},
               "QelCmdGetAnonymousUidBusiReq");
}

void QelGetAnonymUidRequest::handleResponse(Response& response) {
  std::string plain;
  if (const int result = agreement_.decrypt<QelCmdGetAnonyUidExtraRsp>(response.Extra, command,
                                                                       response.BusiBuff, plain)) {
    fail(result);
    return;
  }
  QelCmdGetAnonymousUidBusiRsp account;
  const int result = UnpackGask(plain, account);
  if (result != Gask::Ok || account.uid.empty() || account.b2Rsp.B2.empty() ||
      account.b2Rsp.GTKEY_B2.empty()) {
    qelError()(
        "QelCmdGetAnonymousUidBusiRsp: ret %d, uid.size() = %zu, B2.size() = %zu, "
        "GTKEY_B2.size() = %zu",
        result, account.uid.size(), account.b2Rsp.B2.size(), account.b2Rsp.GTKEY_B2.size());
    fail(QelErrorCode::NoBusinessData);
    return;
  }
  qelDebug()("finally, get uid success!!!, uid:%s", account.uid.c_str());
  uid = account.uid;
  info_ = {{Info::Uid, account.uid},
           {Info::Suid, account.b2Rsp.suid},
           {Info::B2, account.b2Rsp.B2},
           {Info::B2Key, account.b2Rsp.GTKEY_B2},
           {Info::ExtraData, account.serverData}};
  reportSuccess();
}

std::string QelGetAnonymUidRequest::reportName() const {
  const auto current = login();
  return current ? current->commandNames().getAnonymousUidLogCmd : command;
}

// ---- Wid.

QelGetWidRequest::QelGetWidRequest(int64_t number, QelContext* context, int64_t currentWid)
    : QelReportingRequest(number, context), currentWid_(currentWid) {
  command = "qelcloud.getwid";
}

void QelGetWidRequest::buildBusiData() {
  packBusiness(QelCloudCmdGetWidReq{currentWid_, agreement_.publicKey()}, "QelCloudCmdGetWidReq");
}

void QelGetWidRequest::handleResponse(Response& response) {
  QelCloudCmdGetWidRsp business;
  if (!readBusiness(response, business, "QelCloudCmdGetWidRsp")) return;
  std::string plain = business.encode_B2;
  const bool isEncrypted = !agreement_.publicKey().empty() || !business.public_serverkey.empty();
  if (isEncrypted && !plain.empty() &&
      agreement_.decrypt(business.public_serverkey, business.encode_B2, plain) != 0) {
    fail(QelErrorCode::NoBusinessData);
    return;
  }
  QelCloudCmdGetB2Rsp ticket;
  const int result = UnpackGask(plain, ticket);
  if (result != Gask::Ok || ticket.B2.empty() || ticket.GTKEY_B2.empty()) {
    qelError()(
        "Unpack QelCloudCmdGetB2Rsp fail, ret %d, b2Rsp.B2.size() = %zu b2Rsp.GTKEY_B2.size() = "
        "%zu",
        result, ticket.B2.size(), ticket.GTKEY_B2.size());
    fail(QelErrorCode::NoBusinessData);
    return;
  }
  qelDebug()("finally, get wid success!!!");
  newWid_ = business.wid;
  b2_ = std::move(ticket.B2);
  b2Key_ = std::move(ticket.GTKEY_B2);
  reportSuccess();
}

// ---- Access token.

QelGetTokenRequest::QelGetTokenRequest(int64_t number, QelContext* context)
    : QelReportingRequest(number, context) {
  if (const auto current = login()) command = current->commandNames().getTokenCmd;
  encryptType = QelEncryptTypeB2;
  needAuth = true;
}

bool QelGetTokenRequest::initPackerParam() {
  if (const auto current = login()) current->getRefreshTokenInfo(packer->presetToken);
  return QelRequest::initPackerParam();
}

void QelGetTokenRequest::handleResponse(Response& response) {
  QelCmdGetTokenRsp business;
  if (!readBusiness(response, business, "QelCmdGetTokenRsp")) return;
  const auto token =
      std::find_if(business.tokens.begin(), business.tokens.end(), [](const TokenInfo& candidate) {
        return candidate.type == TokenInfo::kAccessToken && !candidate.token.empty();
      });
  if (token != business.tokens.end()) {
    token_ = std::move(token->token);
    expireTime_ = base::clock().wallSeconds() + token->expiresIn;
  }
  reportSuccess();
}

// ---- Logoff, bind, unbind.

QelLogoffRequest::QelLogoffRequest(int64_t number, QelContext* context)
    : QelReportingRequest(number, context), suid_(loginInfo(Info::Suid)) {
  encryptType = QelEncryptTypeB2;
  forceRetryCount = 2;  // to end a login twice does no harm
  const auto current = login();
  if (!current) return;
  command = current->commandNames().logoffCommand;
  const std::string b2 = loginInfo(Info::B2);
  needAuth = b2.empty();
  if (b2.empty()) return;
  useOwnTicket(b2, loginInfo(Info::B2Key));
  packer->keepIdentifier();
  // The refresh token lasts longest.
  if (current->getRefreshTokenInfo(packer->presetToken)) return;
  current->getZmfTokenInfo(packer->presetToken);
}

void QelLogoffRequest::buildBusiData() {
  packBusiness(QelCmdLoginOff{{}, suid_}, "QelCmdLoginOff");
}

void QelLogoffRequest::onReceiveData(Response* response, const QelDataPtr&) {
  if (!response) return;
  errorInfo.qelCode = response->QelCode;
  errorInfo.qelMsg = response->QelMsg;
  response->QelCode == 0 ? reportSuccess() : fail(0);
}

QelBindRequest::QelBindRequest(int64_t number, QelContext* context, const std::string& account)
    : QelReportingRequest(number, context) {
  command = "qelcloud.bind";
  encryptType = QelEncryptTypeB2;
  uid = account;
}

QelUnbindRequest::QelUnbindRequest(int64_t number, QelContext* context, const std::string& account)
    : QelReportingRequest(number, context) {
  command = "qelcloud.unbind";
  encryptType = QelEncryptTypeB2;
  uid = account;
}
