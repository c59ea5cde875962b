#include "sdk/link/session/QelSession.h"

#include <algorithm>

#include "base/PhoneErrors.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelSegmentSizes.h"
#include "sdk/link/request/QelRequest.h"
#include "sdk/link/request/QelRequestFactory.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/UnpackPacket.h"
#include "sdk/link/session/QelHTTPConnection.h"
#include "sdk/link/session/QelTcpConnection.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"

namespace {

constexpr QelReqPriority kHandshakePriority = 1;
/// How often a session looks whether the one that follows it stands, and how long it stays then for
/// responses that are still on their way.
constexpr base::Millis kRedirectCheck = std::chrono::seconds(10);
constexpr base::Millis kRedirectLinger = std::chrono::minutes(2);

}  // namespace

const char* ToString(QelSessionState state) {
  switch (state) {
    case QelSessionState::Init:
      return "Init";
    case QelSessionState::Connecting:
      return "Connecting";
    case QelSessionState::Connected:
      return "Connected";
    case QelSessionState::Handshaking:
      return "Handshaking";
    case QelSessionState::Established:
      return "Established";
    case QelSessionState::Error:
      return "Error";
    case QelSessionState::Cancelled:
      return "Cancelled";
  }
  return "";
}

QelSession::QelSession(const IPInfoModel& model, std::weak_ptr<QelSessionCallback> callback,
                       QelContext* context, int64_t number, QelSessionType type)
    : ipModel(model),
      trace(context),
      context_(context),
      callback_(std::move(callback)),
      number_(number),
      type_(type),
      handshakeTimer_(context->task),
      redirectTimer_(context->task) {}

QelSession::~QelSession() {
  close();
  qelDebug()("[sessionNo:%ld], session %p %s is destorying.", number_, static_cast<void*>(this),
             ipModel.toString().c_str());
}

void QelSession::setState(QelSessionState state) {
  if (state == state_) return;
  qelDebug()("[sessionNo:%ld], session [%s] state change from [%s] to [%s]", number_,
             ipModel.toString().c_str(), ToString(state_), ToString(state));
  state_ = state;
}

void QelSession::run() {
  const auto self = shared_from_this();
  trace.start();
  qelInfo()("[sessionNo:%ld], session run begin, ipModel:%s, sType:%d", number_,
            ipModel.toString().c_str(), static_cast<int>(type_));
  if (ipModel.ip.empty() || ipModel.port == 0) {
    return notifyResult(QelSessionResult::InvalidAddress);
  }
  connect();
}

void QelSession::connect() {
  const std::shared_ptr<QelConnectionCallback> callback(shared_from_this(), this);
  if (ipModel.protocol == QelProtocol::Http) {
    const auto http = std::make_shared<QelHTTPConnection>(context_);
    connection_ = http;
    http->setCallback(callback);
    http->connect(ipModel.ip, ipModel.port);
    return;
  }
  const auto tcp = std::make_shared<QelTcpConnection>(context_);
  connection_ = tcp;
  tcp->setCallback(callback);
  tcp->connect(ipModel.ip, ipModel.port,
               context_->configManager->commParameter.seconds(&CommonParameter::connectTimeout));
}

void QelSession::close() {
  if (state_ != QelSessionState::Cancelled) {
    qelInfo()("[sessionNo:%ld], session close, ipModel:%s, sType:%d", number_,
              ipModel.toString().c_str(), static_cast<int>(type_));
  }
  // What is called meanwhile finds a session that takes part in nothing any more.
  const auto connection = std::exchange(connection_, nullptr);
  setState(QelSessionState::Cancelled);
  handshakeTimer_.stop();
  redirectTimer_.stop();
  handshake_ = nullptr;
  sessionId_ = 0;
  if (const auto redirect = std::exchange(redirect_, nullptr)) redirect->close();
}

void QelSession::stateChanged(QelConnectionBase& connection, QelConnectionState from,
                              QelConnectionState to, int error) {
  if (&connection != connection_.get()) return;
  const auto self = shared_from_this();
  qelDebug()("[sessionNo:%ld], connection state change from [%s] to [%s]", number_, ToString(from),
             ToString(to));
  if (to == QelConnectionState::Connecting) setState(QelSessionState::Connecting);
  if (to == QelConnectionState::Connected) connected();
  if (to == QelConnectionState::DisConnected) disconnected(error);
}

bool QelSession::succeedsOnConnect() const {
  return ipModel.type == QelIpType::Latest && ipModel.protocol == QelProtocol::Tcp &&
         !ipModel.tcpProbe;
}

void QelSession::connected() {
  trace.connectOk(*connection_, ipModel.type);
  setState(QelSessionState::Connected);
  if (succeedsOnConnect()) notifyResult(QelSessionResult::Success);
  if (state_ == QelSessionState::Connected) performHandshake();
}

void QelSession::disconnected(int error) {
  if (state_ == QelSessionState::Error) {
    return qelError()("[sessionNo:%ld], duplicate state==QelSessionStateError", number_);
  }
  qelError()("[sessionNo:%ld], Connection Disconnect errCode:%d, state:%s, model:%s", number_,
             error, ToString(state_), ipModel.toString().c_str());
  if (state_ == QelSessionState::Established) {
    qelError()("[sessionNo:%ld], diconnect error.", number_);
    // Nobody has acknowledged a request: that comes before its own time-out, and counts the same.
    if (error == base::PhoneErrno::timedOut && !seqList_.empty()) context_->mmsManager->fail();
    return fail(QelSessionResult::Disconnect);
  }
  qelError()("[sessionNo:%ld], connecting error.", number_);
  trace.connectError(*connection_, error, ipModel.type);
  fail(QelSessionResult::ConnectFail);
}

void QelSession::fail(QelSessionResult result) {
  handshakeTimer_.stop();
  setState(QelSessionState::Error);
  notifyResult(result);
}

void QelSession::notifyResult(QelSessionResult result) {
  trace.setResult(result);
  const std::string serverIp = connection_ ? connection_->getServerIp() : "";
  if (const auto callback = callback_.lock()) {
    callback->notifySessionResult(shared_from_this(), result, serverIp);
  }
}

void QelSession::performHandshake() {
  setState(QelSessionState::Handshaking);
  const CommonParameter& settings = context_->configManager->commParameter;
  handshake_ =
      QelRequestFactory::buildHandshakeRequest(context_, context_->requestManager->generateSeqNo(),
                                               ipModel.type, type_ == QelSessionType::Normal);
  const bool isTcp = ipModel.protocol == QelProtocol::Tcp;
  const QelDataPtr frame = handshake_ && handshake_->preparePacker()
                               ? handshake_->packer->generateRequestData(false, isTcp, sessionId_)
                               : nullptr;
  if (!frame) return fail(QelSessionResult::HandshakeFail);
  handshakeTimer_.once(settings.seconds(&CommonParameter::handshakeTimeout), weak_from_this(),
                       [this] {
                         qelError()("[sessionNo:%ld], 握手超时 ipModel:%s sType:%d", number_,
                                    ipModel.toString().c_str(), static_cast<int>(type_));
                         trace.handshakeTimeout(ipModel);
                         fail(QelSessionResult::HandshakeTimeout);
                       });
  qelDebug()("[sessionNo:%ld], send handshake size %u.", number_, frame->dataLen);
  connection_->send(frame, handshake_->seqNo, kHandshakePriority,
                    settings.seconds(&CommonParameter::sendTimeout));
}

bool QelSession::isHandshake(const QelData& data) const {
  return handshake_ && data.seqNo == handshake_->seqNo;
}

bool QelSession::dataReceived(QelConnectionBase& connection, const QelDataPtr& data) {
  if (&connection != connection_.get()) return false;
  const auto self = shared_from_this();
  qelDebug()("[sessionNo:%ld], recv data, seqNo:%ld, dataLen:%u, state:%d", number_, data->seqNo,
             data->dataLen, static_cast<int>(state_));
  if (isHandshake(*data)) {
    handshakeAnswered(data);
    return true;
  }
  if (!isOK()) {
    qelError()(
        "[sessionNo:%ld], should never enter this branch, dataReceived while session state is "
        "still %d",
        number_, static_cast<int>(state_));
    return false;
  }
  // A response in pieces belongs here until its last one.
  if (!data->isTlvMode || data->isFinish) removeSeq(data->seqNo);
  if (const auto callback = callback_.lock()) callback->dataReceived(self, data);
  return true;
}

void QelSession::handshakeAnswered(const QelDataPtr& data) {
  handshakeTimer_.stop();
  const bool accepted = acceptHandshake(*std::exchange(handshake_, nullptr), *data);
  if (state_ == QelSessionState::Cancelled) return;
  if (!accepted) return fail(QelSessionResult::HandshakeFail);
  trace.handshakeOk(ipModel);
  const bool reported = succeedsOnConnect() && state_ != QelSessionState::Error;
  setState(QelSessionState::Established);
  if (!reported) notifyResult(QelSessionResult::Success);
}

bool QelSession::acceptHandshake(const QelRequest& request, const QelData& data) {
  qelDebug()("[sessionNo:%ld], recv handshake response", number_);
  QelPacketWrapper wrapper;
  const auto response = unpackPacket(data, context_, wrapper);
  if (!response) {
    qelError()("downStream == NULL");
    return false;
  }
  if (response->ServiceCmd != request.command || !request.isAnsweredBy(*response, wrapper)) {
    qelError()("[sessionNo:%ld], downStream->ServiceCmd %s != %s, qelcode %d", number_,
               response->ServiceCmd.c_str(), request.command.c_str(), response->QelCode);
    return false;
  }
  if (response->BusiBuff.empty()) {
    qelDebug()("[sessionNo:%ld], handshake bufferSize is 0", number_);
    return true;
  }
  NEWZMF_SERVICE::QelCmdHandShakeRsp handshake;
  if (UnpackGask(response->BusiBuff, handshake) != Gask::Ok) {
    qelError()("[sessionNo:%ld], unpack handshake busibuf error!", number_);
    return false;
  }
  if (const auto callback = callback_.lock()) {
    callback->processHandshakeRsp(shared_from_this(), handshake);
  }
  return true;
}

bool QelSession::isOK() const {
  return state_ == QelSessionState::Connected || state_ == QelSessionState::Handshaking ||
         state_ == QelSessionState::Established;
}

bool QelSession::isPreferred() const {
  return isEstablished() || (type_ == QelSessionType::Renew && succeedsOnConnect() && isOK());
}

bool QelSession::isRunning() const {
  if (redirect_) return redirect_->isRunning();
  if (state_ == QelSessionState::Init || state_ == QelSessionState::Connecting) return true;
  return ipModel.type != QelIpType::Latest && isOK() && !isEstablished();
}

QelSessionPtr QelSession::last(const std::function<bool(const QelSession&)>& condition) {
  if (const auto later = redirect_ ? redirect_->last(condition) : nullptr) return later;
  return condition(*this) ? shared_from_this() : nullptr;
}

bool QelSession::carries(int64_t seqNo) const {
  return std::ranges::find(seqList_, seqNo) != seqList_.end();
}

bool QelSession::send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
                      base::Millis timeout) {
  if (!isOK() || !connection_) {
    qelError()("[sessionNo:%ld], canCurrentSessionProcess==false, connection:%d, state:%d", number_,
               connection_ != nullptr, static_cast<int>(state_));
    return false;
  }
  qelDebug()("[sessionNo:%ld], send data, seqNo:%ld, dataLen:%u, priority:%d, timeout:%ldms",
             number_, seqNo, frame->dataLen, priority, timeout.count());
  const auto self = shared_from_this();
  seqList_.push_back(seqNo);
  connection_->send(frame, seqNo, priority, timeout);
  return true;
}

void QelSession::cancelPacket(int64_t seqNo) {
  if (redirect_) redirect_->cancelPacket(seqNo);
  if (connection_) connection_->cancelPacket(seqNo);
  removeSeq(seqNo);
}

void QelSession::sendDataSuccess(QelConnectionBase& connection, const QelDataPtr& data) {
  if (&connection != connection_.get() || isHandshake(*data)) return;
  if (const auto callback = callback_.lock()) callback->sendDataSuccess(shared_from_this(), data);
}

void QelSession::sendDataFail(QelConnectionBase& connection, const QelDataPtr& data) {
  if (&connection != connection_.get()) return;
  const auto self = shared_from_this();
  if (isHandshake(*data)) return fail(QelSessionResult::HandshakeFail);
  removeSeq(data->seqNo);
  if (const auto callback = callback_.lock()) callback->sendDataFail(self, data);
}

bool QelSession::isBeingReplaced() const {
  return redirect_ && (redirect_->isRunning() || redirect_->last(&QelSession::isOK));
}

void QelSession::setRedirectSession(const QelSessionPtr& session) {
  if (redirect_) redirect_->close();  // it has failed, or there would be no other
  redirect_ = session;
  redirectTimer_.repeat(kRedirectCheck, weak_from_this(), [this] { checkRedirect(); });
}

void QelSession::checkRedirect() {
  qelInfo()("[sessionNo:%ld], 重定向超时检测 ipModel:%s sType:%d", number_,
            ipModel.toString().c_str(), static_cast<int>(type_));
  const bool follows = redirect_ && redirect_->last(&QelSession::isEstablished);
  if (follows && isEstablished()) {
    redirectTimer_.once(kRedirectLinger, weak_from_this(), [this] { leaveToRedirect(); });
  } else if (!redirect_ || !redirect_->isRunning()) {
    qelInfo()("重定向错, redirectCheckTimeout cancel");
    redirectTimer_.stop();
  } else {
    qelInfo()("重定建立中, 就每过10秒检查一次, redirectSession.state:%d",
              static_cast<int>(redirect_->state()));
  }
}

void QelSession::leaveToRedirect() {
  if (!isEstablished() || !redirect_ || !redirect_->last(&QelSession::isEstablished)) return;
  qelInfo()("准备断开当前的链接 ipModel:%s sType:%d", ipModel.toString().c_str(),
            static_cast<int>(type_));
  setState(QelSessionState::Error);
  connection_ = nullptr;
}
