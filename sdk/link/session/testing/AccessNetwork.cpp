#include "sdk/link/session/testing/AccessNetwork.h"

#include <algorithm>

#include "base/Bytes.h"
#include "base/Text.h"

namespace {

const service::AccessServer::Keys kKeys{"sixteen byte key", "a secret of the service"};
constexpr std::string_view kMagic("qel\0", 4);

size_t contentLength(std::string_view head) {
  for (const std::string_view line : base::split(head, '\n')) {
    const size_t colon = line.find(':');
    if (colon == std::string_view::npos) continue;
    if (!base::equalIgnoringCase(line.substr(0, colon), "content-length")) continue;
    return base::toNumber<size_t>(base::trim(line.substr(colon + 1))).value_or(0);
  }
  return 0;
}

}  // namespace

/// One connection: cuts packets out of the stream, or out of posts.
class AccessNetwork::Line : public std::enable_shared_from_this<Line> {
 public:
  Line(service::AccessFaults& server, Speaks speaks,
       std::shared_ptr<runtime::SimulatedNetwork::Peer> peer)
      : server_(server), speaks_(speaks), peer_(std::move(peer)) {}

  bool isOpen() const { return peer_ != nullptr; }

  void start() {
    const std::weak_ptr<Line> weak = weak_from_this();
    peer_->onReceive = [weak](std::string_view bytes) {
      if (const auto self = weak.lock()) self->take(bytes);
    };
    peer_->onClose = [weak] {
      if (const auto self = weak.lock()) self->end();
    };
    client_->push = [weak](const std::string& bytes) {
      if (const auto self = weak.lock(); self && self->peer_) self->peer_->send(bytes);
    };
  }

 private:
  void take(std::string_view bytes) {
    arrived_ += bytes;
    while (peer_ && arrived_.size() >= kMagic.size()) {
      const bool isPacket = arrived_.starts_with(kMagic);
      if (speaks_ != Speaks::all && isPacket != (speaks_ == Speaks::tcp)) return end();
      if (!(isPacket ? takePacket() : takePost())) return;
    }
  }
  bool takePacket() {
    if (arrived_.size() < 8) return false;
    const auto size =
        base::ByteReader::numberAt<uint32_t>(arrived_.data() + 4, base::ByteOrder::big);
    if (arrived_.size() < size) return false;
    const std::string packet = arrived_.substr(0, size);
    arrived_.erase(0, size);
    answer(packet);
    return true;
  }
  bool takePost() {
    const size_t headEnd = arrived_.find("\r\n\r\n");
    if (headEnd == std::string::npos) return false;
    const size_t size = contentLength(std::string_view(arrived_).substr(0, headEnd));
    if (arrived_.size() < headEnd + 4 + size) return false;
    const std::string packet = arrived_.substr(headEnd + 4, size);
    arrived_.erase(0, headEnd + 4 + size);
    client_->isHttp = true;
    answer(packet);
    return true;
  }
  void answer(const std::string& packet) {
    server_.answer(client_, packet,
                   [self = shared_from_this()](const auto& reply) { self->send(reply); });
  }
  void send(const service::AccessReply& reply) {
    if (!peer_) return;
    if (client_->isHttp && !reply.bytes.empty()) {
      peer_->send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(reply.bytes.size()) +
                  "\r\n\r\n" + reply.bytes);
    } else {
      peer_->send(reply.bytes);
    }
    if (reply.closes) end();
  }
  void end() {
    const auto self = shared_from_this();
    const auto peer = std::exchange(peer_, nullptr);
    if (!peer) return;
    peer->onReceive = nullptr;
    peer->onClose = nullptr;
    peer->close();
  }

  service::AccessFaults& server_;
  const Speaks speaks_;
  std::shared_ptr<runtime::SimulatedNetwork::Peer> peer_;
  const std::shared_ptr<service::AccessClient> client_ = std::make_shared<service::AccessClient>();
  std::string arrived_;
};

AccessNetwork::AccessNetwork(std::shared_ptr<runtime::SimulatedNetwork> network)
    : network_(std::move(network)), server_(cloud_, kKeys), faults_(cloud_, server_, kKeys) {
  cloud_.addUser(kUser, "Ada");
  cloud_.addUser(kUser + 1, "Bo");
}

AccessNetwork::~AccessNetwork() = default;

void AccessNetwork::open(const std::string& address, Speaks speaks) {
  network_->listen(address, kPort, [this, address, speaks](auto peer) {
    ++connections_[address];
    std::erase_if(lines_, [](const auto& line) { return !line->isOpen(); });
    lines_.push_back(std::make_shared<Line>(faults_, speaks, std::move(peer)));
    lines_.back()->start();
  });
}

void AccessNetwork::close(const std::string& address) {
  network_->stopListening(address, kPort);
  network_->cut(address);
}

int AccessNetwork::openConnections() const {
  return static_cast<int>(
      std::ranges::count_if(lines_, [](const auto& line) { return line->isOpen(); }));
}

base::Deployment AccessNetwork::deployment(const std::string& address, const std::string& backups) {
  base::Deployment settings;
  settings.setText("access.ports", std::to_string(kPort));
  settings.setText("access.domain.1", address);
  settings.setText("access.backups.1", backups);
  settings.setBytes("access.key", kKeys.fixedKey);
  return settings;
}
