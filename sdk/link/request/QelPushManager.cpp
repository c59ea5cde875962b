#include "sdk/link/request/QelPushManager.h"

#include <algorithm>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogUploads.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"

using NEWPUSHAPI::Push;
using NEWPUSHAPI::STMsg;

namespace {

constexpr int8_t kEvenWhenOld = 0x1;

auto find(std::vector<std::shared_ptr<QelPushListener>>& listeners, const QelPushListener& wanted) {
  return std::find_if(listeners.begin(), listeners.end(),
                      [&](const auto& listener) { return *listener == wanted; });
}

}  // namespace

void QelPushManager::addListener(const std::shared_ptr<QelPushListener>& listener) {
  if (!listener || find(listeners_, *listener) != listeners_.end()) return;
  qelDebug()("add one listener %p", static_cast<void*>(listener.get()));
  listeners_.push_back(listener);
}

void QelPushManager::removeListener(const std::shared_ptr<QelPushListener>& listener) {
  if (!listener) return;
  const auto known = find(listeners_, *listener);
  if (known == listeners_.end()) return;
  qelDebug()("remove one listener %p", static_cast<void*>(known->get()));
  listeners_.erase(known);
}

void QelPushManager::handlePushRsp(const NEWZMF_PROTOCAL::ZmfDownstream& packet) {
  if (packet.ServiceCmd.empty() || packet.BusiBuff.empty()) {
    qelError()("get empty BusiBuff in handlePushRsp, cmd:%s, seq:%d, size:%zu",
               packet.ServiceCmd.c_str(), packet.Seq, packet.BusiBuff.size());
    return;
  }
  Push batch;
  if (const int result = UnpackGask(packet.BusiBuff, batch); result != Gask::Ok) {
    qelError()("UnpackGask Push error. ret:%d", result);
    return;
  }
  const std::shared_ptr<ConfigManager> config = context_->configManager;
  if (!config) return;
  const uint32_t oldTime = std::exchange(config->pushTime, batch.pushTime);
  config->saveConfigToFile();
  responsePush(batch);

  qelDebug()("Received %zu push items.", batch.msgs.size());
  std::stable_sort(batch.msgs.begin(), batch.msgs.end(),
                   [](const STMsg& a, const STMsg& b) { return a.AddTime < b.AddTime; });
  for (const STMsg& message : batch.msgs) {
    const bool isNew = message.AddTime > oldTime || message.flag & kEvenWhenOld;
    if (!isNew || message.data.empty()) {
      qelInfo()("AddTime(%u) <= oldtime(%u) continue. tag:%s, size:%zu, flag %d.", message.AddTime,
                oldTime, message.tag.c_str(), message.data.size(), message.flag);
    } else if (message.tag == "qel.logupload") {
      qelInfo()("Received CMD_LOGUPLOAD push. time:%u, tag:%s, size:%zu", message.AddTime,
                message.tag.c_str(), message.data.size());
      handleLogUpReq(message.data);
    } else {
      qelDebug()("dispatch msg. time:%u, tag:%s, size:%zu, flag %d.", message.AddTime,
                 message.tag.c_str(), message.data.size(), message.flag);
      dispatchPushData(message.data, message.tag);
    }
  }
}

void QelPushManager::responsePush(const Push& batch) {
  if (!context_->requestManager) return;
  QelRequestData data;
  data.type = QelRequestKind::PushResponse;
  data.seqNo = context_->requestManager->generateSeqNo();
  data.pushTime = batch.pushTime;
  data.text = batch.echo;
  context_->requestManager->send(QelRequestFactory::buildRequest(data, context_));
}

void QelPushManager::handleLogUpReq(const std::string& data) {
  qelInfo()("Received log upload request from server.");
  NEWZMF_LOG::QelCmdLogUploadReq request;
  if (const int result = UnpackGask(data, request); result != Gask::Ok) {
    qelError()("UnpackGask QelCmdLogUploadReq error. ret:%d", result);
    return;
  }
  if (context_->logReportManager) context_->logReportManager->handleLogUploadReq(request);
}

void QelPushManager::dispatchPushData(const std::string& data, const std::string& tag) {
  const auto listeners = listeners_;  // they may leave meanwhile
  for (const auto& listener : listeners) listener->pushArrived(data);
  if (const auto callback = callback_) {
    callback->didReceviedData(tag, data);
  } else {
    qelDebug()("no block in pushLogic. tag = %s", tag.c_str());
  }
}
