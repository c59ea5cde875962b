#include "service/access/AccessPort.h"

#include "base/Bytes.h"
#include "base/Wait.h"

namespace service {
namespace {

constexpr std::string_view kMagic("qel\0", 4);
constexpr std::string_view kLoginFrameStart = "\x02";
constexpr size_t kHeadSize = 8;
constexpr uint32_t kLargestPacket = 16 << 20;

}  // namespace

AccessPort::AccessPort(AccessServer& server, base::HttpServer::Handler others, uint16_t port,
                       const std::string& address, base::LoopbackServer::Handler logins)
    : server_(server),
      others_(std::move(others)),
      logins_(std::move(logins)),
      listener_([this](base::Connection& connection) { serve(connection); }, port, address) {}

void AccessPort::serve(base::Connection& connection) {
  if (logins_ && connection.peek(1) == kLoginFrameStart) return logins_(connection);
  if (connection.peek(kMagic.size()) == kMagic) return serveLongConnection(connection);
  base::HttpServer::serve(
      [this](const base::HttpRequest& request, base::Connection& peer) {
        const bool isPacket = request.method == "POST" && request.body.starts_with(kMagic);
        return isPacket ? answerPost(request, peer) : others_(request, peer);
      },
      connection);
}

void AccessPort::serveLongConnection(base::Connection& connection) {
  // Pushes come from other threads, perhaps after this connection has ended.
  struct Line {
    std::mutex mutex;
    base::Connection* connection;
    void send(std::string_view bytes) {
      std::lock_guard lock(mutex);
      if (connection) connection->write(bytes);
    }
  };
  const auto line = std::make_shared<Line>();
  line->connection = &connection;
  const auto client = std::make_shared<AccessClient>();
  client->push = [line](const std::string& bytes) { line->send(bytes); };

  bool isOpen = true;
  while (isOpen) {
    auto packet = connection.read(kHeadSize);
    if (!packet) break;
    const auto size =
        base::ByteReader::numberAt<uint32_t>(packet->data() + kMagic.size(), base::ByteOrder::big);
    if (!packet->starts_with(kMagic) || size < kHeadSize || size > kLargestPacket) break;
    const auto rest = connection.read(size - kHeadSize);
    if (!rest) break;
    *packet += *rest;
    for (const AccessReply& reply : server_.answer(client, *packet)) {
      if (reply.delay.count() > 0) base::pause(reply.delay);
      line->send(reply.bytes);
      isOpen = isOpen && !reply.closes;
    }
  }
  std::lock_guard lock(line->mutex);
  line->connection = nullptr;
}

std::optional<base::HttpResponse> AccessPort::answerPost(const base::HttpRequest& request,
                                                         base::Connection& connection) {
  const auto client = std::make_shared<AccessClient>();
  client->isHttp = true;
  const std::vector<AccessReply> replies = server_.answer(client, request.body);
  // Silence: the client gives up in the end.
  if (replies.empty()) {
    connection.peek(1 << 20);
    return std::nullopt;
  }
  const AccessReply& reply = replies.front();
  if (reply.delay.count() > 0) base::pause(reply.delay);
  if (reply.bytes.empty()) return std::nullopt;
  return base::HttpResponse{200, {{"Content-Type", "application/octet-stream"}}, reply.bytes};
}

}  // namespace service
