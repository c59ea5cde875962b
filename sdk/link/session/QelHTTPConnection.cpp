#include "sdk/link/session/QelHTTPConnection.h"

#include <algorithm>
#include <utility>

#include "base/PhoneErrors.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/session/TlvHelper.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/CXPTaskIO.h"
#include "sdk/runtime/http/HttpUrl.h"

namespace {

/// The frames of one response: one, or a first one and the pieces behind it. None when the body is
/// something else, such as the page of a proxy.
std::vector<QelDataPtr> readFrames(std::string_view body) {
  std::vector<QelDataPtr> frames;
  TlvHelper reader;
  while (!body.empty()) {
    const auto length = reader.frameLength(body.substr(0, reader.headLength()));
    if (!length || *length < reader.headLength() || *length > body.size()) return {};
    frames.push_back(reader.take(body.substr(0, *length)));
    body.remove_prefix(*length);
  }
  return frames;
}

}  // namespace

QelHTTPConnection::QelHTTPConnection(QelContext* context)
    : QelConnectionBase(QelProtocol::Http, context) {}

QelHTTPConnection::~QelHTTPConnection() = default;

void QelHTTPConnection::connect(const std::string& address, uint16_t port) {
  serverIp_ = address;
  serverPort_ = port;
  setState(QelConnectionState::Connected, 0);
}

void QelHTTPConnection::send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
                             base::Millis timeout) {
  auto packet = std::make_shared<QelWritePacket>(frame, seqNo, priority, context_->task);
  packet->timer.once(timeout, weak_from_this(), [this, seqNo] { packetTimeout(seqNo); });
  insertToWriteQueueByPriority(std::move(packet));
  const auto self = shared_from_this();
  sendWaitingPackets();
  if (!writeQueue_.empty())
    qelDebug()("HTTP并发数已满(%zu), seqNo = %ld 先缓存起来.", kMostExchanges, seqNo);
}

void QelHTTPConnection::sendWaitingPackets() {
  const auto self = shared_from_this();
  const auto running = [this] {
    return std::ranges::count(exchanges_, false, &Exchange::isOverdue);
  };
  while (!writeQueue_.empty() && std::cmp_less(running(), kMostExchanges)) {
    const QelPacketPtr packet = writeQueue_.front();
    writeQueue_.pop_front();
    start(packet);
  }
}

void QelHTTPConnection::start(const QelPacketPtr& packet) {
  Client client = takeClient();
  client->SetMaxSegment(segmentSize());
  const std::string url =
      "http://" + runtime::hostInUrl(serverIp_) + ":" + std::to_string(serverPort_);
  if (!client->HttpRequestToBuffer(url, HTTPMETHOD::post, packet->data->data)) return fail(*packet);
  exchanges_.push_back({std::move(client), packet});
  const QelDataPtr data = result(packet->seqNo);
  data->dataLen = static_cast<uint32_t>(packet->data->data.size());
  if (const auto callback = owner()) callback->sendDataSuccess(*this, data);
}

QelHTTPConnection::Client QelHTTPConnection::takeClient() {
  if (!idleClients_.empty()) {
    Client client = std::move(idleClients_.front());
    idleClients_.pop_front();
    return client;
  }
  auto client = std::make_unique<CXPHttpClient>(context_->task);
  client->SetSink(std::shared_ptr<IHttpClientSink>(shared_from_this(), this));
  client->SetUseProxy(context_->useHttpProxy);
  client->SetAcknowledgeTimeout(kAcknowledgeTimeout);
  client->SetMayRepeat(false);  // the request knows whether that would do it twice
  client->SetEventMask(CXPHttpClient::kDownloadStart);
  return client;
}

void QelHTTPConnection::cancelPacket(int64_t seqNo) {
  if (takeFromQueue(writeQueue_, seqNo)) qelDebug()("remove seqNo %ld from writeQueue", seqNo);
  // A frame that was sent again may run beside its overdue first post.
  for (auto exchange = exchanges_.begin(); exchange != exchanges_.end();) {
    if (exchange->packet->seqNo != seqNo) {
      ++exchange;
      continue;
    }
    qelDebug()("remove seqNo %ld from sendQueue", seqNo);
    exchange->client->CancelDownload();  // or its late response would meet the next frame
    idleClients_.push_back(std::move(exchange->client));
    exchange = exchanges_.erase(exchange);
  }
  sendWaitingPackets();
}

void QelHTTPConnection::packetTimeout(int64_t seqNo) {
  const auto self = shared_from_this();
  const QelDataPtr data = result(seqNo);
  data->errCode = QelErrorCode::ReceiveTimeout;
  takeFromQueue(writeQueue_, seqNo);
  for (Exchange& exchange : exchanges_) {
    if (exchange.packet->seqNo == seqNo) exchange.isOverdue = true;
  }
  sendWaitingPackets();
  if (const auto callback = owner()) callback->packetReceiveTimeout(*this, data);
}

std::list<QelHTTPConnection::Exchange>::iterator QelHTTPConnection::find(
    const IHttpClient& client) {
  return std::ranges::find_if(
      exchanges_, [&](const Exchange& exchange) { return exchange.client.get() == &client; });
}

void QelHTTPConnection::OnDownloadStart(IHttpClient& client, uint64_t, uint64_t) {
  const auto exchange = find(client);
  if (exchange != exchanges_.end()) exchange->answerBeginMs = base::clock().monotonicMs();
}

void QelHTTPConnection::OnDownloadComplete(IHttpClient& client, HttpResult result) {
  const auto self = shared_from_this();
  const auto found = find(client);
  if (found == exchanges_.end()) return;
  qelDebug()("code:%d, httpcode:%u", static_cast<int>(result), client.GetStatusCode());
  // A cut between two frames would pass for a whole response.
  const std::string response = result == HttpResult::failed ? "" : client.GetDownloadedBuffer();
  if (result == HttpResult::noConnection) return disconnected();

  const auto peer = client.GetPeerName();
  if (!peer.ip.empty()) serverIp_ = peer.ip;
  Exchange exchange = std::move(*found);
  exchanges_.erase(found);
  // The others may have lost their server as well, and a resend needs a new connection.
  if (result != HttpResult::success) idleClients_.clear();
  idleClients_.push_back(std::move(exchange.client));
  exchange.packet->timer.stop();
  deliver(exchange, response);
  sendWaitingPackets();
}

void QelHTTPConnection::deliver(const Exchange& exchange, const std::string& response) {
  const auto frames = readFrames(response);
  if (frames.empty()) return fail(*exchange.packet);
  for (const QelDataPtr& data : frames) {
    data->serverIp = serverIp_;
    data->serverPort = serverPort_;
    qelDebug()("send.seqNo:%ld, recv.seqNo:%ld", exchange.packet->seqNo, data->seqNo);
    data->timeCost = static_cast<uint32_t>(base::clock().monotonicMs() - exchange.answerBeginMs);
    if (const auto callback = owner()) callback->dataReceived(*this, data);
  }
}

void QelHTTPConnection::fail(const QelWritePacket& packet) {
  qelError()("send fail. seqNo:%ld, data.size:%zu", packet.seqNo, packet.data->data.size());
  if (const auto callback = owner()) callback->sendDataFail(*this, result(packet.seqNo));
}

/// Without this, requests would fail one by one on a server that has gone, and nobody would look
/// for another.
void QelHTTPConnection::disconnected() {
  for (Exchange& exchange : exchanges_) {
    exchange.client->CancelDownload();
    idleClients_.push_back(std::move(exchange.client));
  }
  exchanges_.clear();
  writeQueue_.clear();
  setState(QelConnectionState::DisConnected, base::PhoneErrno::refused);
}

QelDataPtr QelHTTPConnection::result(int64_t seqNo) const {
  auto data = std::make_shared<QelData>();
  data->seqNo = seqNo;
  data->serverIp = serverIp_;
  data->serverPort = serverPort_;
  return data;
}
