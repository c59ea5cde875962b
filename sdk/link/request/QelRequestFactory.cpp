#include "sdk/link/request/QelRequestFactory.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/request/QelTransferRequest.h"
#include "sdk/link/request/SessionRequests.h"
#include "sdk/link/request/TicketRequests.h"

namespace {

bool isUsable(const QelContext* context) {
  return context && context->configManager && context->dataSource;
}

std::shared_ptr<QelRequest> buildTransfer(QelRequestData& data, QelContext* context) {
  auto request = std::make_shared<QelTransferRequest>(data.seqNo, context);
  request->setCanRecvTlv(data.canRecvTLV);
  request->busiData = std::move(data.data);
  request->command = data.command;
  request->timeout = data.timeout;
  request->forceRetryCount = data.retryCnt;
  request->priority = data.priority;
  request->compressRequest = data.busiBufUpFlag || data.canRecvTLV;
  request->acceptCompressedResponse = data.busiBufDownFlag || data.canRecvTLV;
  if (data.retryFlag) {
    request->retryInfo = NEWZMF_PROTOCAL::RetryInfo{
        data.retryFlag, static_cast<uint16_t>(data.retryTimes), data.retryPkgId};
  }
  return request;
}

std::shared_ptr<QelRequest> buildGetUid(const QelRequestData& data, QelContext* context) {
  auto request = std::make_shared<QelGetUidRequest>(data.seqNo, context);
  if (!data.b2.empty()) request->useOwnTicket(data.b2, data.b2Key);
  return request;
}

std::shared_ptr<QelRequest> build(QelRequestData& data, QelContext* context) {
  using Kind = QelRequestKind;
  switch (data.type) {
    case Kind::SpeedTest:
      return std::make_shared<QelSpeedTestRequest>(data.seqNo, context);
    case Kind::PushResponse:
      return std::make_shared<QelPushResponse>(data.seqNo, context, data.pushTime, data.text);
    case Kind::Transfer:
      return buildTransfer(data, context);
    case Kind::B2:
      return std::make_shared<QelB2Request>(data.seqNo, context);
    case Kind::Logoff:
      return std::make_shared<QelLogoffRequest>(data.seqNo, context);
    case Kind::B2NoUin:
      return std::make_shared<QelB2NoUinRequest>(data.seqNo, context);
    case Kind::GetUid:
      return buildGetUid(data, context);
    case Kind::GetAnonymUid:
      return std::make_shared<QelGetAnonymUidRequest>(data.seqNo, context);
    case Kind::GetToken:
      return std::make_shared<QelGetTokenRequest>(data.seqNo, context);
    case Kind::GetWid:
      return std::make_shared<QelGetWidRequest>(data.seqNo, context, data.uin);
    case Kind::Bind:
      return std::make_shared<QelBindRequest>(data.seqNo, context, data.text);
    case Kind::Unbind:
      return std::make_shared<QelUnbindRequest>(data.seqNo, context, data.text);
    case Kind::PushRegister:
      return std::make_shared<QelPushRegisterRequest>(data.seqNo, context, data.pushInfo);
  }
  return nullptr;
}

}  // namespace

std::shared_ptr<QelRequest> QelRequestFactory::buildRequest(QelRequestData data,
                                                            QelContext* context) {
  if (!isUsable(context)) return nullptr;
  std::shared_ptr<QelRequest> request = build(data, context);
  if (request) request->callback = data.callback;
  return request;
}

std::shared_ptr<QelRequest> QelRequestFactory::buildHandshakeRequest(QelContext* context,
                                                                     int64_t seqNo,
                                                                     QelIpType ipType,
                                                                     bool normalSession) {
  if (!isUsable(context)) return nullptr;
  return std::make_shared<QelHandshakeRequest>(seqNo, context, ipType, normalSession);
}

std::shared_ptr<QelRequest> QelRequestFactory::buildHeartBeatRequest(QelContext* context,
                                                                     int64_t seqNo,
                                                                     QelProtocol protocol,
                                                                     QelHeartBeatScene scene) {
  if (!isUsable(context)) return nullptr;
  return std::make_shared<QelHeartbeatRequest>(seqNo, context, protocol, scene);
}

std::shared_ptr<QelRequest> QelRequestFactory::buildPingRequest(QelContext* context, int64_t seqNo,
                                                                base::Millis timeout) {
  return std::make_shared<QelPingRequest>(seqNo, context, timeout);
}
