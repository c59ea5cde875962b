#include "sdk/link/request/testing/TestLink.h"

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelTaskManager.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/runtime/CXPTaskIO.h"

// ---- The login.

void TestLogin::renewEncryptKey() {
  ++renewals;
  if (renewed.empty()) return;
  CXPTaskBase::PushDelayTask(context_.task, CScopeCall([this] { becomeReady(); }),
                             base::Millis(300));
}

bool TestLogin::renewAccessToken() {
  if (tokenType != NEWZMF_SERVICE::TokenInfo::kAccessToken) return false;
  ++tokenRenewals;
  CXPTaskBase::PushDelayTask(context_.task, CScopeCall([this] { becomeReady(); }),
                             base::Millis(300));
  return true;
}

void TestLogin::becomeReady() {
  for (const auto& [type, value] : renewed) info[type] = value;
  context_.notificationCenter->postNotification(QelB2KeyIsReady);
}

bool TestLogin::getZmfTokenInfo(NEWZMF_PROTOCAL::ZmfTokenInfo& token) {
  token = {tokenType, "token " + std::to_string(tokenRenewals), {}};
  return true;
}

// ---- The connection.

void TestSessions::later(base::Millis delay, std::function<void()> step) {
  CXPTaskBase::PushDelayTask(context_.task, CScopeCall(weak_from_this(), std::move(step)), delay);
}

void TestSessions::start() {
  if (state_ != QelSessionManagerState::NoAvail) return;
  state_ = QelSessionManagerState::Connecting;
  if (reconnectsAfter) later(*reconnectsAfter, [this] { connect(); });
}

void TestSessions::reInitSession() {
  disconnect();
  start();
}

void TestSessions::connect() {
  if (state_ == QelSessionManagerState::Avail) return;
  ++connection_;
  rememberedHash_ = 0;
  server_.forgetClient();
  state_ = QelSessionManagerState::Avail;
  context_.notificationCenter->postNotification(QelSessionManagerBecomeAvailable);
}

void TestSessions::disconnect() {
  ++connection_;
  const bool wasAvailable = isAvaliable();
  state_ = QelSessionManagerState::NoAvail;
  if (wasAvailable) context_.requestManager->NotifySessionBrokenAll();
}

bool TestSessions::send(const std::shared_ptr<QelRequestPacker>& packer, int64_t seqNo,
                        QelReqPriority, bool useSessionHash) {
  const QelDataPtr frame = packer->generateRequestData(useSessionHash, true, rememberedHash_);
  if (!frame) return false;
  const Fate fateOfThis = fate();
  later(base::Millis(1), [this, frame, seqNo, fateOfThis, mine = connection_] {
    if (mine != connection_) return;
    const auto result = std::make_shared<QelData>();
    result->seqNo = seqNo;
    result->dataLen = frame->dataLen;
    if (fateOfThis == Fate::writeFails) {
      result->errCode = 32;
      context_.requestManager->requestSendFail(result);
      return;
    }
    if (fateOfThis == Fate::breaksBeforeWrite) return reInitSession();
    context_.requestManager->requestSendSuccess(result);
    const TestAccessServer::Delivery response = server_.receive(frame->data);
    if (fateOfThis == Fate::breaksAfterWrite) return reInitSession();
    later(response.delay, [this, response, seqNo, mine] {
      if (mine == connection_) deliver(response, seqNo);
    });
  });
  return true;
}

void TestSessions::deliver(const TestAccessServer::Delivery& response, int64_t seqNo,
                           size_t index) {
  if (index == response.frames.size()) {
    if (response.close) reInitSession();
    return;
  }
  const TestAccessServer::Frame& frame = response.frames[index];
  const auto data = std::make_shared<QelData>();
  data->data = frame.bytes;
  damage(data->data);
  data->dataLen = static_cast<uint32_t>(data->data.size());
  data->seqNo = frame.isPiece ? seqNo : QelPacketUtil::getSeqNo(data->data);
  data->isCurrentSession = true;
  data->isTlvMode = frame.isPiece || QelPacketUtil::isTlvMode(data->data);
  data->isTlvBody = frame.isPiece;
  data->isFinish = frame.isLast;
  data->tlvIndex = static_cast<int32_t>(index);
  if (frame.isPiece) {
    context_.requestManager->receivedTLV(data);
  } else {
    context_.requestManager->responseReceived(data);
  }
  if (index + 1 == response.frames.size()) return deliver(response, seqNo, index + 1);
  later(betweenPieces, [this, response, seqNo, index, mine = connection_] {
    if (mine == connection_) deliver(response, seqNo, index + 1);
  });
}

void TestSessions::receive(const std::string& packet) {
  deliver({{{packet}}}, 0);
}

// ---- All together.

TestLink::TestLink() {
  base::Deployment deployment;
  deployment.setBytes("access.key", server.fixedKey);
  phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"}, {"platform", "1"}, {"runmode", "1"}};

  context.task = std::make_shared<CXPTaskIO>("main");
  context.task->Start();
  context.taskManager = std::make_shared<QelTaskManager>();
  context.notificationCenter = std::make_shared<NotificationCenter>();
  context.dataSource = std::make_shared<QelDataSource>(phone);
  context.configManager = std::make_shared<ConfigManager>(folder.path() / "config.xml", deployment);
  AppInfo& app = context.configManager->appInfo;
  app.appId = 1000;
  app.puv = "V1_IPH";
  app.deviceInfo = "a phone";
  context.requestManager = std::make_shared<QelRequestManager>(&context);
  context.requestManager->init();
  context.requestMonitor = std::make_shared<QelRequestMonitor>(&context);
  context.pushManager = std::make_shared<QelPushManager>(&context);
  context.heartbeatManager = heartbeats = std::make_shared<TestHeartbeats>();
  context.statisticsReportManager = reports = std::make_shared<TestReports>();
  context.sessionManager = sessions = std::make_shared<TestSessions>(context, server);
  login = std::make_shared<TestLogin>(context);
  context.setLogin(login);
}

TestLink::~TestLink() {
  context.tearDown();
}

QelRequestData TestLink::describe(QelRequestKind kind,
                                  std::shared_ptr<QelRequestCallback> callback) {
  QelRequestData data;
  data.type = kind;
  data.seqNo = context.requestManager->generateSeqNo();
  data.callback = std::move(callback);
  return data;
}

int64_t TestLink::send(const QelRequestData& data) {
  context.requestManager->send(QelRequestFactory::buildRequest(data, &context));
  return data.seqNo;
}

std::shared_ptr<TransferRecorder> TestLink::transfer(
    const std::string& command, const std::string& bytes,
    const std::function<void(QelRequestData&)>& change) {
  const auto recorder = std::make_shared<TransferRecorder>();
  QelRequestData data = describe(QelRequestKind::Transfer, recorder);
  data.command = command;
  data.data = bytes;
  data.busiBufUpFlag = data.busiBufDownFlag = true;
  if (change) change(data);
  send(data);
  return recorder;
}
