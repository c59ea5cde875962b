#include "sdk/link/request/QelRequestManager.h"

#include <algorithm>

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogUploads.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/UnpackPacket.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

QelRequestManager::QelRequestManager(QelContext* context) : context_(context) {}

QelRequestManager::~QelRequestManager() = default;

void QelRequestManager::init() {
  context_->notificationCenter->addObserver(shared_from_this(), QelSessionManagerBecomeAvailable);
  context_->notificationCenter->addObserver(shared_from_this(), QelB2KeyIsReady);
}

void QelRequestManager::setRequestProcessor(std::shared_ptr<QelRequestProcessor> processor) {
  processors_.push_back(std::move(processor));
}

void QelRequestManager::run(std::function<void()> step) {
  CXPTaskBase::Run(context_->task, weak_from_this(), std::move(step));
}

// ---- The queue.

void QelRequestManager::send(std::shared_ptr<QelRequest> request) {
  if (!request) {
    qelError()("request is NULL!");
    return;
  }
  run([this, request = std::move(request)] {
    const auto place =
        std::upper_bound(requests_.begin(), requests_.end(), request,
                         [](const auto& a, const auto& b) { return a->priority < b->priority; });
    requests_.insert(place, request);
    qelDebug()("insert request %ld, current queue length %zu", request->seqNo, requests_.size());
    startRequest(request);
  });
}

void QelRequestManager::startRequest(const std::shared_ptr<QelRequest>& request) {
  qelDebug()("send request seqNo %ld cmd %s", request->seqNo, request->command.c_str());
  for (const auto& processor : processors_) processor->handleRequestBeforeSend(request);
  request->start(shouldUseSessionHash_,
                 {weak_from_this(), [this, seqNo = request->seqNo] { requestTimedOut(seqNo); }});
  dropIfFinished(request);
}

void QelRequestManager::startWaitingRequests() {
  const auto waiting = requests_;
  for (const auto& request : waiting) startRequest(request);
}

void QelRequestManager::dropIfFinished(const std::shared_ptr<QelRequest>& request) {
  if (request->isFinished()) std::erase(requests_, request);
}

void QelRequestManager::removeRequest(int64_t seqNo) {
  run([this, seqNo] {
    std::erase_if(requests_, [&](const auto& request) { return request->seqNo == seqNo; });
  });
}

std::shared_ptr<QelRequest> QelRequestManager::findRequestBySeqNo(int64_t seqNo) const {
  const auto found = std::find_if(requests_.begin(), requests_.end(), [&](const auto& request) {
    return request->seqNo == seqNo && !request->isFinished();
  });
  return found == requests_.end() ? nullptr : *found;
}

bool QelRequestManager::hasAwaitedRequest() const {
  return std::ranges::any_of(requests_, [](const auto& request) { return !!request->callback; });
}

std::string QelRequestManager::pendingRequest() const {
  std::string names = "[";
  for (const auto& request : requests_) {
    names += "(" + std::to_string(request->seqNo) + ", " + request->command + "), ";
  }
  return names + "]";
}

void QelRequestManager::forEach(const std::function<void(QelRequest&)>& step) {
  const auto requests = requests_;
  for (const auto& request : requests) {
    if (!request->isFinished()) step(*request);
    dropIfFinished(request);
  }
}

// ---- Ends that the manager decides.

void QelRequestManager::cancelRequestBySeq(int64_t seqNo) {
  run([this, seqNo] {
    const std::shared_ptr<QelRequest> request = findRequestBySeqNo(seqNo);
    if (!request) return;
    request->cancel();
    if (context_->sessionManager) context_->sessionManager->cancelPacket(seqNo);
    dropIfFinished(request);
  });
}

void QelRequestManager::cancelAllRequest() {
  run([this] {
    forEach([this](QelRequest& request) {
      request.cancel();
      if (context_->sessionManager) context_->sessionManager->cancelPacket(request.seqNo);
    });
  });
}

void QelRequestManager::failAllRequests() {
  run([this] { forEach([this](QelRequest& request) { failAsCancelled(request); }); });
}

void QelRequestManager::failRequestsOfAccount() {
  run([this] {
    forEach([this](QelRequest& request) {
      if (request.needsAccount()) failAsCancelled(request);
    });
  });
}

void QelRequestManager::failAsCancelled(QelRequest& request) {
  if (request.outlivesLogin()) return;
  if (context_->sessionManager) context_->sessionManager->cancelPacket(request.seqNo);
  request.fail(QelErrorCode::Cancelled);
}

void QelRequestManager::requestTimedOut(int64_t seqNo) {
  const std::shared_ptr<QelRequest> request = findRequestBySeqNo(seqNo);
  if (!request) return qelError()("can't find corresponding request, seqNo %ld", seqNo);
  qelError()("request is timeout, seqNo is %ld", seqNo);
  request->onTimeout();
  if (context_->sessionManager) context_->sessionManager->cancelPacket(seqNo);
  dropIfFinished(request);
}

// ---- What the sessions report.

void QelRequestManager::requestSendSuccess(QelDataPtr data) {
  run([this, data = std::move(data)] {
    const std::shared_ptr<QelRequest> request = findRequestBySeqNo(data->seqNo);
    if (!request) return qelDebug()("can't find a request with seqNo %ld", data->seqNo);
    request->onSendSuccess(*data);
    dropIfFinished(request);
  });
}

void QelRequestManager::requestSendFail(QelDataPtr data) {
  run([this, data = std::move(data)] {
    const std::shared_ptr<QelRequest> request = findRequestBySeqNo(data->seqNo);
    if (!request) return;
    request->onSendFail(*data);
    dropIfFinished(request);
  });
}

void QelRequestManager::NotifySessionBrokenAll() {
  NotifySessionBroken(-1);
}

void QelRequestManager::NotifySessionBroken(int64_t seqNo) {
  run([this, seqNo] {
    qelError()("NotifyDisconnect 链接断掉 tag:%ld", seqNo);
    forEach([&](QelRequest& request) {
      if (seqNo == -1 || request.seqNo == seqNo) request.NotifySessionBroken();
    });
  });
}

void QelRequestManager::NotifyOpenSessionError() {
  run([this] {
    qelWarning()("NotifyOpenSessionError 创建session都失败了");
    forEach([](QelRequest& request) { request.NotifyOpenSessionError(); });
  });
}

void QelRequestManager::notify(const std::string& name, const std::any&) {
  const bool hasNewKey = name == QelB2KeyIsReady;
  if (!hasNewKey && name != QelSessionManagerBecomeAvailable) return;
  run([this, hasNewKey] {
    if (hasNewKey) forEach([](QelRequest& request) { request.credentialsRenewed(); });
    startWaitingRequests();
  });
}

// ---- Responses.

void QelRequestManager::responseReceived(QelDataPtr data) {
  run([this, data = std::move(data)] { handleResponse(data); });
}

void QelRequestManager::receivedTLV(QelDataPtr data) {
  run([this, data = std::move(data)] { handlePiece(data); });
}

void QelRequestManager::handleResponse(const QelDataPtr& data) {
  std::shared_ptr<QelRequest> request = findRequestBySeqNo(data->seqNo);
  QelPacketWrapper wrapper;
  const std::unique_ptr<Response> response = unpackPacket(*data, context_, wrapper);
  if (wrapper.flags & QelPacketFlag::Ping) {
    // It is sent in plain and without a command: nobody but a ping may take it for a response.
    if (!request || !(request->packetFlags & QelPacketFlag::Ping)) {
      return qelError()("unasked ping response, seqNo:%ld", data->seqNo);
    }
  } else if (!response) {
    return qelError()("downStream is NULL, seqNo:%ld", data->seqNo);
  } else {
    if (request && request->command != response->ServiceCmd) request = nullptr;
    if (!isFromServer(request.get(), *response, wrapper)) {
      return qelError()("dropped: not under the server's key, seqNo:%ld, cmd:%s, encryptType:%d",
                        data->seqNo, response->ServiceCmd.c_str(), wrapper.encryptType);
    }
    if (response->ServiceCmd != "qel.push") {
      shouldUseSessionHash_ = wrapper.flags & QelPacketFlag::SessionHash;
      qelDebug()("update shouldUseSessionHash to %d", shouldUseSessionHash_);
    }
    if (!request) return handleUnmatched(*data, *response, wrapper.flags);
  }
  request->onReceive(response.get(), data, wrapper);
  dropIfFinished(request);
}

bool QelRequestManager::isFromServer(const QelRequest* request, const Response& response,
                                     const QelPacketWrapper& wrapper) const {
  if (request) return request->isAnsweredBy(response, wrapper);
  const std::shared_ptr<QelLogin> login = context_->login();
  const bool hasKey = login && login->isTransferRequestNeedEncrypt();
  return !hasKey || wrapper.isUnder(QelEncryptTypeB2);
}

void QelRequestManager::handleUnmatched(const QelData& data, const Response& response,
                                        uint32_t flags) {
  qelDebug()("can't find a request with seqNo %ld cmd %s qelcode %d", data.seqNo,
             response.ServiceCmd.c_str(), response.QelCode);
  if (response.ServiceCmd == "qel.logupload") {
    qelInfo()("Received CMD_LOGUPLOAD push .");
    handleLogUpRsp(response);
  } else if (flags & QelPacketFlag::Push || response.ServiceCmd == "qel.push") {
    if (context_->pushManager) context_->pushManager->handlePushRsp(response);
  } else {
    qelWarning()(
        "unknown packet from server, may be is a cancel request's response. seqNo:%ld, cmd:%s",
        data.seqNo, response.ServiceCmd.c_str());
  }
}

void QelRequestManager::handlePiece(const QelDataPtr& data) {
  const std::shared_ptr<QelRequest> request = findRequestBySeqNo(data->seqNo);
  if (!request || request->nextPiece() == 0) return;
  std::string piece = unpackTlv(*data, context_, request->packetWrapper());
  if (piece.empty()) qelError()("tlvData size is 0!");
  if (piece.empty() || data->tlvIndex != request->nextPiece()) {
    // The rest would be a response with a hole in it.
    request->fail(QelErrorCode::UnpackError);
  } else {
    data->data = std::move(piece);
    data->dataLen = static_cast<uint32_t>(data->data.size());
    if (data->isFinish) qelDebug()("recv tail tlv, remove request %ld", data->seqNo);
    request->onReceiveTLVData(data);
  }
  dropIfFinished(request);
}

void QelRequestManager::handleLogUpRsp(const Response& response) {
  qelInfo()("Received log upload request from server.");
  NEWZMF_LOG::QelCmdLogUploadReq request;
  if (const int result = UnpackGask(response.BusiBuff, request); result != Gask::Ok) {
    qelError()("Unpack QelCmdLogUploadReq fail, ret %d", result);
    return;
  }
  if (context_->logReportManager) context_->logReportManager->handleLogUploadReq(request);
  if (context_->dataSource && context_->dataSource->localSystem) {
    context_->dataSource->localSystem->postNotification("QelUploadLogEvent", BridgeObject{});
  }
}
