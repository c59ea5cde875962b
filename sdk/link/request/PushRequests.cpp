#include "sdk/link/request/PushRequests.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelHeartbeats.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"

QelPushRegisterRequest::QelPushRegisterRequest(int64_t number, QelContext* context,
                                               QelPushInfo info)
    : QelRequest(number, context), info_(std::move(info)) {
  if (const auto current = login()) command = current->commandNames().registerCommand;
  encryptType = QelEncryptTypeB2;
}

void QelPushRegisterRequest::buildBusiData() {
  const ConfigManager& config = *context()->configManager;
  NEWZMF_SERVICE::QelCmdPushRegisterReq request;
  if (config.sendDeviceToken) request.deviceToken = config.deviceToken;
  request.enablePush = config.pushEnabled;
  request.pushFlags = info_.disableDetail ? 3 : 1;
  request.scene = static_cast<int16_t>(info_.scene);
  request.pushTemplate = info_.pushTemplate;
  packBusiness(request, "QelCmdPushRegisterReq");
}

void QelPushRegisterRequest::handleResponse(Response& response) {
  qelInfo()("[PushRegisterRequest] command = %s, seqNo = %ld, timeout = %ld", command.c_str(),
            seqNo, timeout.count());
  NEWZMF_SERVICE::QelCmdPushRegisterRsp business;
  if (!readBusiness(response, business, "QelCmdPushRegisterRsp")) return;
  const std::shared_ptr<QelLogin> current = login();
  if (!business.suid.empty() && current) {
    current->setLoginInfoByType(QelLoginInfoType::Suid, business.suid);
  }
  reportSuccess();
}

void QelPushRegisterRequest::dispatchSuccess() {
  if (const auto heartbeats = context()->heartbeatManager) {
    // The server learns the new user id of the session from the next heartbeat.
    heartbeats->stop();
    heartbeats->start(QelHeartBeatScene::Periodic);
  }
  if (const auto receiver = callbackAs<QelPushCallback>()) receiver->didRegisterSuccess();
}

void QelPushRegisterRequest::dispatchError() {
  if (const auto receiver = callbackAs<QelPushCallback>()) {
    receiver->didRegisterFail(errorInfo);
  } else {
    qelError()("pointer expired or convert fail.");
  }
}

QelPushResponse::QelPushResponse(int64_t number, QelContext* context, uint32_t pushTime,
                                 std::string echo)
    : QelRequest(number, context), pushTime_(pushTime), echo_(std::move(echo)) {
  if (const auto current = login()) command = current->commandNames().pushrspCommand;
  needAuth = true;
  needResponse = false;
}

void QelPushResponse::buildBusiData() {
  const bool isBackground = context()->configManager->runMode != 1;
  packBusiness(NEWPUSHAPI::PushRsp{pushTime_, {}, isBackground, echo_}, "PUSHAPI::PushRsp");
}
