#include "sdk/runtime/testing/SimulatedWorld.h"

#include <algorithm>

#include "base/PhoneErrors.h"
#include "sdk/runtime/testing/SimulatedStreams.h"

namespace runtime {
namespace {

class ServerEnd final : public SimulatedNetwork::Peer {
 public:
  explicit ServerEnd(std::shared_ptr<SimulatedConnection> connection)
      : connection_(std::move(connection)) {}
  ~ServerEnd() override { close(); }

  void send(std::string_view bytes) override {
    if (open_ && !bytes.empty())
      connection_->down->put(SimulatedWire::Kind::bytes, std::string(bytes));
  }
  void close() override { finish(SimulatedWire::Kind::end); }
  void reset() override { finish(SimulatedWire::Kind::reset); }

  void receive(SimulatedWire::Kind kind, const std::string& bytes) {
    if (!open_) return;
    // The calls may replace themselves.
    if (kind == SimulatedWire::Kind::bytes) {
      if (const auto call = onReceive) call(bytes);
      return;
    }
    open_ = false;
    if (const auto call = onClose) call();
  }

 private:
  void finish(SimulatedWire::Kind kind) {
    if (open_) connection_->down->put(kind);
    open_ = false;
  }

  const std::shared_ptr<SimulatedConnection> connection_;
  bool open_ = true;
};

}  // namespace

std::shared_ptr<SimulatedNetwork> SimulatedNetwork::make() {
  return std::make_shared<SimulatedWorld>();
}

void SimulatedWorld::join() {
  const auto program = std::make_shared<SimulatedProgram>(
      std::static_pointer_cast<SimulatedWorld>(shared_from_this()));
  Network::use(program);
  base::StreamTransport::use(std::make_shared<SimulatedStreams>(program));
}

std::string SimulatedWorld::nameOf(const std::string& address, uint16_t port) {
  return address + ":" + std::to_string(port);
}

void SimulatedWorld::connect(const std::shared_ptr<SimulatedProgram>& member,
                             const std::shared_ptr<SimulatedSocket>& socket) {
  const std::string address = xpnet_iptostr6(socket->remote);
  const Conditions conditions = conditionsOf(address);
  if (conditions.answer == Answer::silent || conditions.answer == Answer::offline) {
    waiting_.emplace_back(member, socket);
    return;
  }
  const auto listener = listeners_.find(nameOf(address, socket->remote.port()));
  const bool open = conditions.answer == Answer::accept && listener != listeners_.end() &&
                    !listener->second.executor.expired();
  if (!open) return member->settle(socket, base::PhoneErrno::refused);
  this->open(listener->second, member, socket);
}

void SimulatedWorld::open(const Listener& listener, const std::shared_ptr<SimulatedProgram>& member,
                          const std::shared_ptr<SimulatedSocket>& socket) {
  const std::string address = xpnet_iptostr6(socket->remote);
  const auto conditions = [this, keep = shared_from_this(), address] {
    return conditionsOf(address);
  };
  const auto connection = std::make_shared<SimulatedConnection>();
  connection->server = address;
  connection->up = std::make_shared<SimulatedWire>(listener.executor, conditions);
  connection->down = std::make_shared<SimulatedWire>(socket->executor, conditions);
  socket->connection = connection;
  connections_.push_back(connection);

  connection->down->receiver = [member = std::weak_ptr(member), socket = std::weak_ptr(socket)](
                                   SimulatedWire::Kind kind, std::string bytes) {
    const auto end = socket.lock();
    const auto program = member.lock();
    if (!end || !program) return;
    end->inbox += bytes;
    if (kind == SimulatedWire::Kind::end) end->ended = true;
    if (kind == SimulatedWire::Kind::reset) return program->settle(end, base::PhoneErrno::reset);
    if (end->onChange) end->onChange();
    program->wakePumps();
  };
  const auto peer = std::make_shared<ServerEnd>(connection);
  connection->up->receiver = [peer = std::weak_ptr(peer)](SimulatedWire::Kind kind,
                                                          std::string bytes) {
    if (const auto server = peer.lock()) server->receive(kind, bytes);
  };
  listener.executor.lock()->post([accept = listener.accept, peer] { accept(peer); });
  member->settle(socket, 0);
}

void SimulatedWorld::conditionsChanged() {
  for (const auto& [member, socket] : std::exchange(waiting_, {})) {
    const auto program = member.lock();
    const auto end = socket.lock();
    if (program && end) connect(program, end);
  }
  std::erase_if(connections_, [](const auto& each) { return each.expired(); });
  for (const auto& each : std::vector(connections_)) {
    const auto connection = each.lock();
    connection->up->resume();
    connection->down->resume();
  }
}

void SimulatedWorld::cut(const std::string& address) {
  for (const auto& each : std::exchange(connections_, {})) {
    const auto connection = each.lock();
    if (!connection) continue;
    if (!address.empty() && connection->server != address) {
      connections_.push_back(each);
      continue;
    }
    connection->up->put(SimulatedWire::Kind::reset);
    connection->down->put(SimulatedWire::Kind::reset);
  }
}

void SimulatedWorld::forget() {
  for (const auto& each : connections_) {
    const auto connection = each.lock();
    if (!connection) continue;
    connection->up->forget();
    connection->down->forget();
  }
}

}  // namespace runtime
