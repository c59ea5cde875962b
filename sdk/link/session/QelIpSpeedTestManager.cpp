#include "sdk/link/session/QelIpSpeedTestManager.h"

#include <algorithm>
#include <array>

#include "base/RandomSource.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/SessionRequests.h"
#include "sdk/link/session/QelHTTPConnection.h"
#include "sdk/link/session/QelTcpConnection.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

constexpr QelReqPriority kProbePriority = 4;
constexpr int32_t kNoAddresses = QelErrorCode::NoBusinessData;
constexpr int32_t kShortestAutoTest = 60;  // s

constexpr std::array kAutoTests = {"qeltest/test100b", "qeltest/test200b", "qeltest/test500b",
                                   "qeltest/test1k", "qeltest/test4k"};

int32_t nowSeconds() {
  return static_cast<int32_t>(base::clock().wallSeconds());
}

/// Long ago when it lies ahead: the clock has been set back.
base::Millis since(int32_t time) {
  const int32_t seconds = nowSeconds() - time;
  return seconds < 0 ? base::Millis::max() : std::chrono::seconds(seconds);
}

}  // namespace

QelIpSpeedTestManager::QelIpSpeedTestManager(QelContext* context)
    : context_(context), autoTest_(context->task) {}

// ---- The test.

void QelIpSpeedTestManager::getTestIpList(base::Millis interval, base::Millis failInterval) {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this, interval, failInterval] {
    qelDebug()("begin get test ip list");
    if (interval.count() > 0) successInterval_ = interval;
    if (failInterval.count() > 0) failInterval_ = failInterval;
    if (!canGetTestIpList()) return qelDebug()("Not reach the time interval");
    list_.clear();
    context_->requestManager->send(std::make_shared<QelGetTestIPRequest>(
        context_->requestManager->generateSeqNo(), context_,
        [self = weak_from_this()](std::vector<QelIPSpeedInfo> list) {
          if (const auto alive = self.lock()) alive->onGetTestIPList(std::move(list));
        }));
    context_->configManager->commParameter.lastGetTestIPTime = nowSeconds();
    context_->configManager->saveConfigToFile();
  });
}

bool QelIpSpeedTestManager::canGetTestIpList() const {
  const CommonParameter& settings = context_->configManager->commParameter;
  if (settings.lastGetTestIPTime == 0) return true;
  const base::Millis interval =
      settings.lastGetTestIpResult == 0 ? successInterval_ : failInterval_;
  qelInfo()("now:%d, lastGetTime:%d, lastGetResult:%d, timeInterval:%ld", nowSeconds(),
            settings.lastGetTestIPTime, settings.lastGetTestIpResult, interval.count() / 1000);
  return since(settings.lastGetTestIPTime) > interval;
}

void QelIpSpeedTestManager::onGetTestIPList(std::vector<QelIPSpeedInfo> list) {
  qelInfo()("ip list getted, count = %zu", list.size());
  context_->configManager->commParameter.lastGetTestIpResult = list.empty() ? kNoAddresses : 0;
  context_->configManager->saveConfigToFile();
  list_ = std::move(list);
  index_ = 0;
  list_.empty() ? qelError()("ipList.size()==0 error.") : testNext();
}

void QelIpSpeedTestManager::testNext() {
  if (index_ < list_.size()) return testWithTcp();
  qelInfo()("begin report test results");
  connection_ = nullptr;
  context_->requestManager->send(std::make_shared<QelSpeedTestReportRequest>(
      context_->requestManager->generateSeqNo(), context_, std::exchange(list_, {})));
}

void QelIpSpeedTestManager::testWithTcp() {
  const auto tcp = std::make_shared<QelTcpConnection>(context_);
  connection_ = tcp;
  tcp->setCallback(std::shared_ptr<QelConnectionCallback>(shared_from_this(), this));
  stepMs_ = base::clock().monotonicMs();
  qelInfo()("ip test start, time = %ld, begin connect.", stepMs_);
  tcp->connect(
      list_[index_].ip, list_[index_].port,
      context_->configManager->commParameter.seconds(&CommonParameter::testSpeedConnTimeout));
}

void QelIpSpeedTestManager::testWithHttp() {
  const auto http = std::make_shared<QelHTTPConnection>(context_);
  connection_ = http;
  http->setCallback(std::shared_ptr<QelConnectionCallback>(shared_from_this(), this));
  stepMs_ = base::clock().monotonicMs();
  http->connect(list_[index_].ip, list_[index_].port);
}

void QelIpSpeedTestManager::stateChanged(QelConnectionBase& connection, QelConnectionState from,
                                         QelConnectionState to, int error) {
  if (!isCurrent(connection)) return;
  qelInfo()("oldState = %d, newState = %d", static_cast<int>(from), static_cast<int>(to));
  if (to == QelConnectionState::DisConnected) return failed(connection, error);
  if (to != QelConnectionState::Connected) return;
  list_[index_].connect = base::clock().monotonicMs() - stepMs_;
  sendProbe();
}

void QelIpSpeedTestManager::sendProbe() {
  const int64_t seqNo = context_->requestManager->generateSeqNo();
  const QelDataPtr frame = QelSpeedTestRequest(seqNo, context_).buildRequestPacket();
  if (!frame) {
    qelError()("buildRequestPacket==NULL, seqNo:%ld", seqNo);
    return failed(*connection_, QelErrorCode::SendFail);
  }
  stepMs_ = base::clock().monotonicMs();
  qelInfo()("ip connected, time = %ld, begin send.", stepMs_);
  connection_->send(frame, seqNo, kProbePriority,
                    context_->configManager->commParameter.seconds(&CommonParameter::sendTimeout));
}

void QelIpSpeedTestManager::sendDataSuccess(QelConnectionBase& connection, const QelDataPtr&) {
  if (!isCurrent(connection)) return;
  const int64_t now = base::clock().monotonicMs();
  list_[index_].upstream = now - std::exchange(stepMs_, now);
  qelInfo()("send finished, now:%ld, upStream:%ld", now, list_[index_].upstream);
}

bool QelIpSpeedTestManager::dataReceived(QelConnectionBase& connection, const QelDataPtr&) {
  if (!isCurrent(connection)) return false;
  list_[index_].accecptuy = base::clock().monotonicMs() - stepMs_;
  qelInfo()("recieve data finished, now:%ld, downStream:%ld", base::clock().monotonicMs(),
            list_[index_].downstream);
  list_[index_].testResult = connection.protocol() == QelProtocol::Tcp ? 1 : 2;
  finishCurrent();
  return true;
}

void QelIpSpeedTestManager::sendDataFail(QelConnectionBase& connection, const QelDataPtr&) {
  failed(connection, 0);
}

void QelIpSpeedTestManager::packetReceiveTimeout(QelConnectionBase& connection,
                                                 const QelDataPtr& data) {
  failed(connection, data->errCode);
}

void QelIpSpeedTestManager::failed(const QelConnectionBase& connection, int error) {
  if (!isCurrent(connection)) return;
  QelIPSpeedInfo& info = list_[index_];
  info.connect = info.upstream = info.accecptuy = 0;
  if (connection.protocol() == QelProtocol::Tcp) {
    qelError()("error = %d, switch test to http", error);
    return testWithHttp();
  }
  info.testResult = static_cast<int16_t>(error);
  finishCurrent();
}

void QelIpSpeedTestManager::finishCurrent() {
  qelInfo()("test finished for ip: %s, result %d", list_[index_].ip.c_str(),
            list_[index_].testResult);
  ++index_;
  testNext();
}

// ---- The commands that are sent for their time.

void QelIpSpeedTestManager::startAutoTest() {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this] { sendAutoTest(); });
}

void QelIpSpeedTestManager::stopAutoTest() {
  CXPTaskBase::Run(context_->task, weak_from_this(), [this] { autoTest_.stop(); });
}

void QelIpSpeedTestManager::sendAutoTest() {
  CommonParameter& settings = context_->configManager->commParameter;
  const std::chrono::seconds interval(
      std::max(settings.testModeRequestInterval, kShortestAutoTest));
  autoTest_.once(interval, weak_from_this(), [this] { sendAutoTest(); });
  if (since(settings.testModeLastTime) < interval) {
    return qelInfo()(
        "current(%d) - lastAutoTestTime(%d) < requestInterval(%d), so can't send autotest",
        nowSeconds(), settings.testModeLastTime, static_cast<int>(interval.count()));
  }
  settings.testModeLastTime = nowSeconds();
  context_->configManager->saveConfigToFile();
  const char* const command = kAutoTests[base::random().below(kAutoTests.size())];
  qelInfo()("send test request command %s", command);
  context_->requestManager->send(std::make_shared<QelAutoTestRequest>(
      context_->requestManager->generateSeqNo(), context_, command));
}
