#include "sdk/link/request/QelTransferRequest.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelSegmentSizes.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/ZmfCompress.h"

QelTransferRequest::QelTransferRequest(int64_t number, QelContext* context)
    : QelRequest(number, context) {
  packetFlags = QELXP::kMayCompress | QELXP::kMethodZlib;
  compressRequest = true;
  acceptCompressedResponse = true;
  if (const std::shared_ptr<QelLogin> current = login()) {
    encryptType =
        current->isTransferRequestNeedEncrypt() ? QelEncryptTypeB2 : QelEncryptTypeFixedKey;
    needAuth = current->isTransferRequestNeedAuth();
  }
}

void QelTransferRequest::onReceiveData(Response* response, const QelDataPtr& data) {
  if (context()->requestMonitor) context()->requestMonitor->clearReqTimeoutCnt(seqNo);
  received_ = data;
  QelRequest::onReceiveData(response, data);
  received_ = nullptr;
}

void QelTransferRequest::handleResponse(Response& response) {
  if (response.BizCode == 11001 || response.BizCode == QelErrorCode::BusinessRefused) {
    fail(QelErrorCode::BusinessRefused);
    return;
  }
  const bool piecesFollow = received_->isTlvMode;
  if (piecesFollow) awaitPieces();
  if (response.BusiBuff.empty()) {
    if (!piecesFollow) fail(QelErrorCode::NoBusinessData);
    return;
  }
  received_->data = std::move(response.BusiBuff);
  received_->dataLen = static_cast<uint32_t>(received_->data.size());
  deliver(received_);
  if (!piecesFollow) reportSuccess();
}

void QelTransferRequest::onReceiveTLVData(const QelDataPtr& piece) {
  QelRequest::onReceiveTLVData(piece);
  trace.traceFormat("TLV(No.%d, size = %u)", piece->tlvIndex, piece->dataLen);
  const bool isLast = piece->isFinish;
  const int index = piece->tlvIndex;
  deliver(piece);
  if (isLast) {
    reportSuccess();
  } else {
    reportRequestResult(command + "_tlvindex" + std::to_string(index));
  }
}

void QelTransferRequest::deliver(const QelDataPtr& data) {
  if (const auto receiver = callbackAs<QelTransferCallback>()) {
    receiver->didReceviedData(data, errorInfo);
  }
}

void QelTransferRequest::onTimeout() {
  const bool wasSent = sendSuccess();
  // First the end: the monitor may close the session, and that must not count as the reason.
  onRequestFail(wasSent ? QelErrorCode::ReceiveTimeout : QelErrorCode::SendTimeout);
  if (!wasSent) return;
  // Before the monitor opens another connection.
  if (context()->mmsManager) context()->mmsManager->fail();
  if (context()->requestMonitor) context()->requestMonitor->incReqTimeoutCnt(seqNo);
}

void QelTransferRequest::dispatchSuccess() {
  if (context()->mmsManager) context()->mmsManager->success();
}

void QelTransferRequest::dispatchError() {
  if (const auto receiver = callbackAs<QelTransferCallback>()) {
    receiver->didSendDataFail(seqNo, errorInfo);
  } else {
    qelError()("pointer expired or convert fail.");
  }
}
