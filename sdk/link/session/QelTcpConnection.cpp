#include "sdk/link/session/QelTcpConnection.h"

#include "base/PhoneErrors.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/XpNet.h"
#include "sdk/runtime/XpNetHelp.h"

namespace {

constexpr uint32_t kFirstBuffer = 2048;

std::optional<XPAddress> parseAddress(const std::string& ip) {
  const auto address = xpnet_strtoip6(kPhoneIPv4, ip);
  return address ? address : xpnet_strtoip6(kPhoneIPv6, ip);
}

}  // namespace

QelTcpConnection::QelTcpConnection(QelContext* context)
    : QelConnectionBase(QelProtocol::Tcp, context), connectTimer_(context->task) {}

QelTcpConnection::~QelTcpConnection() = default;

void QelTcpConnection::connect(const std::string& address, uint16_t port, base::Millis timeout) {
  serverIp_ = address;
  serverPort_ = port;
  const auto self = shared_from_this();
  setState(QelConnectionState::Connecting, 0);

  connectTimer_.once(timeout, weak_from_this(), [this] {
    qelError()("connection timeout, abort connection");
    disconnected(base::PhoneErrno::timedOut);
  });
  address.empty() || parseAddress(address) ? connectTo(address) : resolveAndConnect();
}

void QelTcpConnection::resolveAndConnect() {
  base::globalExecutor()->post(
      [this, self = weak_from_this(), task = context_->task, host = serverIp_] {
        CXPTaskBase::Run(task, self, [this, ip = xpnet_iptostr6(xpnet_gethostbyname6(host))] {
          if (state() == QelConnectionState::Connecting) connectTo(ip);
        });
      });
}

void QelTcpConnection::connectTo(const std::string& ip) {
  const auto self = shared_from_this();
  const auto server = parseAddress(ip);
  if (!server) return disconnected(base::PhoneErrno::noAddress);
  const int64_t descriptor = xpsocket_create6(XPTransport::tcp, false, server->family());
  if (const int size = segmentSize(); size > 0) xpsocket_setmaxseg(descriptor, size);
  const int error = xpsocket_connect(descriptor, server->withPort(serverPort_));
  if (error != 0) {
    xpsocket_close(descriptor);
    return disconnected(error);
  }
  socket_ = XPCreateCombineTCPSocket();
  socket_->SetSink(std::shared_ptr<CXPICombineTCPSocketSink>(self, this));
  expectNextFrame();
  socket_->Attach(descriptor);
}

void QelTcpConnection::expectNextFrame() {
  // The socket asks for a length before the frame is taken, so the rules cannot change meanwhile.
  socket_->SetCombineInfo(
      frames_.headLength(), [this](std::string_view head) { return frames_.frameLength(head); },
      kFirstBuffer);
}

void QelTcpConnection::send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
                            base::Millis timeout) {
  auto packet = std::make_shared<QelWritePacket>(frame, seqNo, priority, context_->task);
  packet->timer.once(timeout, weak_from_this(), [this, seqNo] { packetTimeout(seqNo); });
  insertToWriteQueueByPriority(std::move(packet));
  realSend();
}

void QelTcpConnection::realSend() {
  if (writeQueue_.empty() || state() != QelConnectionState::Connected) return;
  const QelPacketPtr packet = writeQueue_.front();
  const std::string& frame = packet->data->data;
  const bool tooLong = frame.size() >= CXPCombineTCPSocket::kMaxPacket;
  const bool written = !tooLong && socket_->Send(frame) != 0;
  const int error = socket_->LastError();
  if (!written && !tooLong && error == 0) return;  // an event tells when the socket has room again

  writeQueue_.pop_front();
  const QelDataPtr data = result(packet->seqNo);
  data->dataLen = static_cast<uint32_t>(frame.size());
  data->errCode = written ? 0 : error;
  if (written) {
    qelInfo()("send succ. seqNo:%ld, length:%u, ip:%s, port:%d.", data->seqNo, data->dataLen,
              data->serverIp.c_str(), data->serverPort);
    packet->data = nullptr;
    readQueue_.push_back(packet);
  } else {
    qelError()("send error. seqNo:%ld, length:%zu, error:%d", packet->seqNo, frame.size(), error);
    packet->timer.stop();
  }
  const auto callback = owner();
  if (!callback) return;
  written ? callback->sendDataSuccess(*this, data) : callback->sendDataFail(*this, data);
}

void QelTcpConnection::cancelPacket(int64_t seqNo) {
  if (takeFromQueue(writeQueue_, seqNo)) return;
  qelInfo()("seqNo not in writeQueue, it had been send already.");
  takeFromQueue(readQueue_, seqNo);
}

void QelTcpConnection::connected() {
  if (state() == QelConnectionState::Connected) return;
  connectTimer_.stop();
  xpsocket_setacktimeout(socket_->NativeSocket(), static_cast<int>(kAcknowledgeTimeout.count()));
  const XPAddress peer = socket_->GetPeerName();
  if (peer.port() != 0) {
    serverIp_ = xpnet_iptostr6(peer);
    serverPort_ = peer.port();
  }
  const XPAddress local = socket_->GetSocketName();
  localIp_ = xpnet_iptostr6(local);
  localPort_ = local.port();
  setState(QelConnectionState::Connected, 0);
}

void QelTcpConnection::disconnected(int error) {
  connectTimer_.stop();
  writeQueue_.clear();
  readQueue_.clear();
  if (socket_) socket_->Close();
  setState(QelConnectionState::DisConnected, error);
}

void QelTcpConnection::OnSend(CXPCombineTCPSocket&) {
  const auto self = shared_from_this();
  connected();
  realSend();
}

void QelTcpConnection::OnRecv(std::string_view frame, CXPCombineTCPSocket&) {
  const auto self = shared_from_this();
  connected();
  const QelDataPtr data = frames_.take(frame);
  expectNextFrame();
  addAddresses(*data);
  qelInfo()("recv succ. seqNo:%ld, length:%u, ip:%s, port:%d.", data->seqNo, data->dataLen,
            data->serverIp.c_str(), data->serverPort);
  if (!takeFromQueue(readQueue_, data->seqNo))
    qelDebug()("can't find corresponding seqNo %ld.", data->seqNo);
  if (const auto callback = owner()) callback->dataReceived(*this, data);
}

void QelTcpConnection::OnClose(CXPCombineTCPSocket& socket) {
  const auto self = shared_from_this();
  disconnected(socket.LastError());
}

void QelTcpConnection::packetTimeout(int64_t seqNo) {
  const bool written = takeFromQueue(readQueue_, seqNo) != nullptr;
  qelError()("seqNo %ld packet timeout%s", seqNo, written ? "" : " before send");
  if (!written) takeFromQueue(writeQueue_, seqNo);
  const QelDataPtr data = result(seqNo);
  data->errCode = written ? QelErrorCode::ReceiveTimeout : QelErrorCode::SendTimeout;
  const auto callback = owner();
  if (!callback) return;
  written ? callback->packetReceiveTimeout(*this, data) : callback->sendDataFail(*this, data);
}

QelDataPtr QelTcpConnection::result(int64_t seqNo) const {
  auto data = std::make_shared<QelData>();
  data->seqNo = seqNo;
  addAddresses(*data);
  return data;
}

void QelTcpConnection::addAddresses(QelData& data) const {
  data.localIp = localIp_;
  data.localPort = localPort_;
  data.serverIp = serverIp_;
  data.serverPort = serverPort_;
}
