#include "sdk/link/request/SessionRequests.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/wire/Commands.h"

using namespace NEWZMF_SERVICE;

namespace {

template <class T>
int8_t byteOf(T value) {
  return static_cast<int8_t>(value);
}

}  // namespace

QelHandshakeRequest::QelHandshakeRequest(int64_t number, QelContext* context, QelIpType ipType,
                                         bool normalSession)
    : QelRequest(number, context), ipType_(ipType), normalSession_(normalSession) {
  if (const auto current = login()) command = current->commandNames().handshakeCommand;
  encryptType = QelEncryptTypeFixedKey;
  needNetwork = false;
  autoRetryCount = 0;
  priority = 1;
  timeout = context->configManager->commParameter.seconds(&CommonParameter::handshakeTimeout);
}

void QelHandshakeRequest::buildBusiData() {
  const QelAPNType apn = context()->dataSource->getCurrentApn();
  packBusiness(QelCmdHandShakeReq{normalSession_, {byteOf(ipType_), byteOf(apn), false}},
               "QelCmdHandShakeReq");
}

QelHeartbeatRequest::QelHeartbeatRequest(int64_t number, QelContext* context, QelProtocol protocol,
                                         QelHeartBeatScene scene)
    : QelRequest(number, context), protocol_(protocol), scene_(scene) {
  if (const auto current = login()) command = current->commandNames().heartbeatCommand;
  encryptType = QelEncryptTypeB2;
  needAuth = true;
  timeout = context->configManager->commParameter.seconds(&CommonParameter::heartbeatTimeout);
}

void QelHeartbeatRequest::buildBusiData() {
  const ConfigManager& config = *context()->configManager;
  const QelAPNType apn = context()->dataSource->getCurrentApn();
  const bool isBackground = config.runMode != 1;
  packBusiness(QelCmdHeartBeatReq{static_cast<int32_t>(config.pushTime),
                                  {byteOf(protocol_), byteOf(apn), isBackground},
                                  loginInfo(QelLoginInfoType::Suid),
                                  byteOf(scene_)},
               "QelCmdHeartBeatReq");
  extraAttr.put(
      NEWZMF_PROTOCAL::KEY_EXTRA_CONF_REQ,
      NEWZMF_PROTOCAL::mobile_get_config_req{config.appInfo.appId, 2, config.configCookie});
}

void QelHeartbeatRequest::onReceiveData(Response* response, const QelDataPtr& data) {
  const std::shared_ptr<QelHeartbeats> heartbeats = context()->heartbeatManager;
  if (response && heartbeats)
    heartbeats->handleHeartbeatResponse(*response, data->isCurrentSession);
  QelRequest::onReceiveData(response, data);
}

QelPingRequest::QelPingRequest(int64_t number, QelContext* context, base::Millis limit)
    : QelRequest(number, context) {
  if (const auto current = login()) command = current->commandNames().heartbeatCommand;
  encryptType = QelEncryptTypeFixedKey;
  packetFlags = QelPacketFlag::Ping;
  timeout = limit;
}

void QelPingRequest::onTimeout() {
  const bool wasSent = sendSuccess();
  QelRequest::onTimeout();
  if (wasSent && context()->requestMonitor) context()->requestMonitor->incReqTimeoutCnt(seqNo);
}

QelSpeedTestRequest::QelSpeedTestRequest(int64_t number, QelContext* context)
    : QelRequest(number, context) {
  command = "qelcloud.heartbeat";
  encryptType = QelEncryptTypeFixedKey;
  packetFlags = QelPacketFlag::Ping;
  needNetwork = false;
}
