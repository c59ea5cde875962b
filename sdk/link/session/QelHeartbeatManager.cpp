#include "sdk/link/session/QelHeartbeatManager.h"

#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/QelSessions.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/session/SessionReport.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/link/wire/ZmfPacket.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/tagged/UniAttribute.h"

namespace {

using Scene = QelHeartBeatScene;
using QELCLOUD_PROTOCAL::QEL_RUNMODE;

/// No server has that much to say about settings.
constexpr int32_t kMostConfiguration = 16 << 20;

/// The settings that ride in a response. Throws what the codec throws.
NEWZMF_PROTOCAL::mobile_get_config_rsp readConfiguration(const std::string& extra) {
  using namespace NEWZMF_PROTOCAL;
  qelgask::UniAttribute attributes;
  attributes.decode(extra);
  mobile_get_config_rsp settings;
  if (!attributes.contains(KEY_EXTRA_CONF_RSP_LEN)) {  // older servers
    qelError()("heartbeat mobile_get_config_rsp: 待废弃的老逻辑!!!");
    attributes.get(KEY_EXTRA_CONF_RSP, settings);
    return settings;
  }
  int32_t length = 0;
  attributes.get(KEY_EXTRA_CONF_RSP_LEN, length);
  qelkel::Bytes bytes;
  attributes.get(KEY_EXTRA_CONF_RSP, bytes);
  if (length > kMostConfiguration) throw std::runtime_error("the settings are too long");
  std::string plain;
  const bool packed =
      length > 0 && QELXP::CZmfCompress::UnZip(bytes, plain, static_cast<uint64_t>(length)) == 0;
  if (UnpackGask(packed ? plain : bytes, settings) != Gask::Ok) {
    throw std::runtime_error("the settings are damaged");
  }
  return settings;
}

}  // namespace

QelHeartbeatManager::QelHeartbeatManager(QelContext* context)
    : context_(context), interval_(context->task), responseTimeout_(context->task) {}

void QelHeartbeatManager::start(Scene scene) {
  startInterval();
  performHeartbeat(isAppFirstLaunch_ ? Scene::FirstLaunch : scene);
}

void QelHeartbeatManager::stop() {
  interval_.stop();
  responseTimeout_.stop();
}

void QelHeartbeatManager::setRunMode(QEL_RUNMODE mode) {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this, mode] {
    if (std::exchange(runMode_, mode) == mode) return;
    const bool foreground = mode == QEL_RUNMODE::Foreground;
    fireHeartbeat(foreground ? Scene::EnterForeground : Scene::Background);
  });
}

void QelHeartbeatManager::fireHeartbeat(Scene scene) {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this, scene] {
    startInterval();
    // The first one says that the application has started; nothing goes before it.
    if (scene == Scene::FirstLaunch || !isAppFirstLaunch_) return performHeartbeat(scene);
    qelInfo()("isAppFirstLaunch && scene=%d", static_cast<int>(scene));
  });
}

void QelHeartbeatManager::startInterval() {
  const auto interval =
      context_->configManager->commParameter.seconds(&CommonParameter::heartbeatInterval);
  qelDebug()("timeout:%lds, runMode:%d", interval.count() / 1000, static_cast<int>(runMode_));
  interval_.once(interval, weak_from_this(), [this] {
    const bool foreground = runMode_ == QEL_RUNMODE::Foreground;
    fireHeartbeat(isAppFirstLaunch_ ? Scene::FirstLaunch
                  : foreground      ? Scene::Periodic
                                    : Scene::Background);
  });
}

void QelHeartbeatManager::performHeartbeat(Scene scene) {
  const auto login = context_->login();
  if (!login) return;
  const QelLoginType type = login->loginType;
  const std::string uin = login->getUin();
  const bool nameless = type == QelLoginType::Anonymous || type == QelLoginType::WID;
  if (!nameless && (uin.empty() || uin == "999")) return;  // nobody is signed in

  qelDebug()("performHeartbeat at scene %d", static_cast<int>(scene));
  const int64_t seqNo = context_->requestManager->generateSeqNo();
  const auto request = QelRequestFactory::buildHeartBeatRequest(
      context_, seqNo, context_->sessionManager->ipPrinciple(), scene);
  sentMs_ = base::clock().monotonicMs();
  lastScene_ = scene;
  lastRequest_ = request;
  isAppFirstLaunch_ = false;
  responseTimeout_.once(
      context_->configManager->commParameter.seconds(&CommonParameter::heartbeatTimeout),
      weak_from_this(), [this] {
        qelError()("heartbeat rsp timeout error.");
        report(QelErrorCode::RequestTimeout);
      });
  context_->requestManager->send(request);
}

void QelHeartbeatManager::handleHeartbeatResponse(const NEWZMF_PROTOCAL::ZmfDownstream& response,
                                                  bool fromCurrentSession) {
  responseTimeout_.stop();
  report(response.QelCode);
  if (response.QelCode != 0) return qelError()("downstream->QelCode is %d", response.QelCode);
  qelDebug()("handleHeartbeatResponse success");
  if (!response.Extra.empty()) applyConfiguration(response.Extra);
  if (!response.BusiBuff.empty() && context_->pushManager) {
    qelInfo()("downstream->BusiBuff.size() > 0, should be push");
    context_->pushManager->handlePushRsp(response);
  }
  if (!fromCurrentSession) repeatOnCurrentSession();
}

/// The server sends pushes to where the last heartbeat came from.
void QelHeartbeatManager::repeatOnCurrentSession() {
  const bool aboutRunMode = lastScene_ == Scene::EnterForeground || lastScene_ == Scene::Background;
  qelInfo()("接收到的心跳非主链接的心跳，重发一个心跳，保证主链接作为push链接");
  if (aboutRunMode)
    qelInfo()("需要在主链接上进行重发，并且有高优先级的前后台，所以补发相应场景心跳");
  fireHeartbeat(aboutRunMode ? lastScene_ : Scene::Repeat);
}

void QelHeartbeatManager::applyConfiguration(const std::string& extra) {
  qelDebug()("downstream->Extra.size() > 0, need to process extra data");
  try {
    const auto settings = readConfiguration(extra);
    if (context_->configHandler) context_->configHandler->handleConfigData(settings);
  } catch (const std::exception& error) {
    qelError()("processHeartbeatExtraData: decode HeartbeatExtraData error:%s", error.what());
  }
}

void QelHeartbeatManager::report(int result) const {
  QelReport report{.ret = result,
                   .tmcost = static_cast<int32_t>(base::clock().monotonicMs() - sentMs_)};
  if (const auto request = lastRequest_.lock()) {
    report.reqsize = static_cast<int32_t>(request->trace.reqSize);
    report.rspsize = static_cast<int32_t>(request->trace.rspSize);
  }
  reportSessionEvent(*context_, &QelCommandNames::heartbeatLogCmd, report);
}
