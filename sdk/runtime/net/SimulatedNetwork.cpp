#include "sdk/runtime/net/SimulatedNetwork.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

#include "base/Process.h"
#include "sdk/runtime/net/Network.h"
#include "sdk/runtime/net/SimulatedPump.h"

namespace runtime {
namespace {

// As the phone numbers them.
constexpr int kAgain = 35;
constexpr int kNoNetwork = 51;
constexpr int kReset = 54;
constexpr int kNotConnected = 57;
constexpr int kRefused = 61;

constexpr const char* kOwnAddress = "192.168.1.10";
constexpr int64_t kFirstDescriptor = 1'000'000;  // far from those of real files

std::string nameOf(const std::string& address, uint16_t port) {
  return address + ":" + std::to_string(port);
}

/// One direction of a connection. Keeps the order, whatever becomes of the delays.
class Wire : public std::enable_shared_from_this<Wire> {
 public:
  enum class Kind { bytes, end, reset };
  using Receiver = std::function<void(Kind kind, std::string bytes)>;
  using WeatherNow = std::function<SimulatedNetwork::Weather()>;

  Wire(std::weak_ptr<base::Executor> executor, WeatherNow weather)
      : executor_(std::move(executor)), weather_(std::move(weather)) {}

  Receiver receiver;

  void put(Kind kind, std::string bytes = "") {
    if (kind == Kind::reset) items_.clear();
    items_.emplace_back(kind, std::move(bytes));
    deliverLater();
  }
  /// Goes on after the weather has changed.
  void resume() {
    for (size_t i = 0; i < items_.size(); ++i) deliverLater();
  }

 private:
  void deliverLater() {
    const auto executor = executor_.lock();
    if (!executor) return;
    executor->postAfter(weather_().delay, [self = shared_from_this()] { self->deliver(); });
  }
  void deliver() {
    if (items_.empty() || weather_().answer == SimulatedNetwork::Answer::silent) return;
    auto [kind, bytes] = std::move(items_.front());
    items_.pop_front();
    if (receiver) receiver(kind, std::move(bytes));
  }

  const std::weak_ptr<base::Executor> executor_;
  const WeatherNow weather_;
  std::deque<std::pair<Kind, std::string>> items_;
};

struct Connection {
  std::string server;
  std::shared_ptr<Wire> up, down;
};

/// The client's end.
struct Socket {
  int family = AF_INET;
  enum class State { fresh, connecting, connected, failed } state = State::fresh;
  XPAddress local, remote;
  std::shared_ptr<Connection> connection;
  std::weak_ptr<base::Executor> executor;
  std::string inbox;
  bool ended = false;
  int error = 0;
};

class ServerEnd final : public SimulatedNetwork::Peer {
 public:
  explicit ServerEnd(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) {}
  ~ServerEnd() override { close(); }

  void send(std::string_view bytes) override {
    if (open_ && !bytes.empty()) connection_->down->put(Wire::Kind::bytes, std::string(bytes));
  }
  void close() override { finish(Wire::Kind::end); }
  void reset() override { finish(Wire::Kind::reset); }

  void receive(Wire::Kind kind, const std::string& bytes) {
    if (!open_) return;
    // The calls may replace themselves.
    if (kind == Wire::Kind::bytes) {
      if (const auto call = onReceive) call(bytes);
      return;
    }
    open_ = false;
    if (const auto call = onClose) call();
  }

 private:
  void finish(Wire::Kind kind) {
    if (open_) connection_->down->put(kind);
    open_ = false;
  }

  const std::shared_ptr<Connection> connection_;
  bool open_ = true;
};

class World;

/// What one program sees of the network. Goes with the program, and its connections with it.
class Member final : public Network, public std::enable_shared_from_this<Member> {
 public:
  explicit Member(std::shared_ptr<World> world) : world_(std::move(world)) {}
  ~Member() override;

  int64_t create(XPTransport transport, bool reuse, int family) override;
  bool close(int64_t descriptor) override;
  int connect(int64_t descriptor, const XPAddress& address) override;
  bool bind(int64_t descriptor, const XPAddress&) override { return find(descriptor) != nullptr; }
  int takeError(int64_t descriptor) override;
  XPTransfer send(int64_t descriptor, std::string_view bytes) override;
  XPTransfer receive(int64_t descriptor, char* buffer, size_t size) override;
  XPTransfer peek(int64_t descriptor, char* buffer, size_t size) override;
  size_t unread(int64_t descriptor) override;
  XPAddress peerName(int64_t descriptor) override;
  XPAddress socketName(int64_t descriptor) override;
  bool setOption(int64_t, Option, int) override { return true; }
  int option(int64_t, Option) override { return -1; }
  std::vector<XPAddress> lookUp(const std::string& host, int family) override;
  XPIpStack ipStack() override { return XPIpStack::ipv4; }
  base::ExecutorPtr makeExecutor(std::string name, std::shared_ptr<xpfe> pump) override;

  void wakePumps();
  void settle(const std::shared_ptr<Socket>& socket, int error);

 private:
  std::shared_ptr<Socket> find(int64_t descriptor) const;
  int readyOf(int64_t descriptor) const;

  const std::shared_ptr<World> world_;
  std::map<int64_t, std::shared_ptr<Socket>> sockets_;
  std::vector<std::weak_ptr<SimulatedPump>> pumps_;
  int64_t lastDescriptor_ = kFirstDescriptor;
  uint16_t lastPort_ = 40'000;
};

class World final : public SimulatedNetwork {
 public:
  void join() override {
    const auto self = std::static_pointer_cast<World>(shared_from_this());
    const auto member = std::make_shared<Member>(self);
    members_.push_back(member);
    Network::use(member);
  }
  void listen(const std::string& address, uint16_t port, Accept accept) override {
    listeners_[nameOf(address, port)] = {base::Executor::current(), std::move(accept)};
  }
  void stopListening(const std::string& address, uint16_t port) override {
    listeners_.erase(nameOf(address, port));
  }
  void addHost(const std::string& name, std::vector<std::string> addresses) override {
    hosts_[name] = std::move(addresses);
  }
  void setWeather(const std::string& address, Weather weather) override {
    weathers_[address] = weather;
    weatherChanged();
  }
  void setWeather(Weather weather) override {
    weather_ = weather;
    weatherChanged();
  }
  void cut(const std::string& address) override;

  Weather weatherOf(const std::string& address) const {
    const auto own = weathers_.find(address);
    return own == weathers_.end() ? weather_ : own->second;
  }
  std::vector<std::string> addressesOf(const std::string& host) const {
    const auto found = hosts_.find(host);
    return found == hosts_.end() ? std::vector<std::string>() : found->second;
  }
  void knock(const std::shared_ptr<Member>& member, const std::shared_ptr<Socket>& socket);

 private:
  struct Listener {
    std::weak_ptr<base::Executor> executor;
    Accept accept;
  };

  void weatherChanged();
  void open(const Listener& listener, const std::shared_ptr<Member>& member,
            const std::shared_ptr<Socket>& socket);

  std::vector<std::weak_ptr<Member>> members_;
  std::map<std::string, Listener> listeners_;
  std::map<std::string, std::vector<std::string>> hosts_;
  std::map<std::string, Weather> weathers_;
  Weather weather_;
  std::vector<std::weak_ptr<Connection>> connections_;
  /// Attempts that nobody has answered yet.
  std::vector<std::pair<std::weak_ptr<Member>, std::weak_ptr<Socket>>> waiting_;
};

/// An attempt to connect reaches the server, or finds out that it does not.
void World::knock(const std::shared_ptr<Member>& member, const std::shared_ptr<Socket>& socket) {
  const std::string address = xpnet_iptostr6(socket->remote);
  const Weather weather = weatherOf(address);
  if (weather.answer == Answer::silent) {
    waiting_.emplace_back(member, socket);
    return;
  }
  const auto listener = listeners_.find(nameOf(address, socket->remote.port()));
  const bool open = weather.answer == Answer::accept && listener != listeners_.end() &&
                    !listener->second.executor.expired();
  if (!open) return member->settle(socket, kRefused);
  this->open(listener->second, member, socket);
}

void World::open(const Listener& listener, const std::shared_ptr<Member>& member,
                 const std::shared_ptr<Socket>& socket) {
  const std::string address = xpnet_iptostr6(socket->remote);
  const auto weather = [this, keep = shared_from_this(), address] { return weatherOf(address); };
  const auto connection = std::make_shared<Connection>();
  connection->server = address;
  connection->up = std::make_shared<Wire>(listener.executor, weather);
  connection->down = std::make_shared<Wire>(socket->executor, weather);
  socket->connection = connection;
  connections_.push_back(connection);

  connection->down->receiver = [member = std::weak_ptr(member), socket = std::weak_ptr(socket)](
                                   Wire::Kind kind, std::string bytes) {
    const auto end = socket.lock();
    const auto program = member.lock();
    if (!end || !program) return;
    end->inbox += bytes;
    if (kind == Wire::Kind::end) end->ended = true;
    if (kind == Wire::Kind::reset) return program->settle(end, kReset);
    program->wakePumps();
  };
  const auto peer = std::make_shared<ServerEnd>(connection);
  connection->up->receiver = [peer = std::weak_ptr(peer)](Wire::Kind kind, std::string bytes) {
    if (const auto server = peer.lock()) server->receive(kind, bytes);
  };
  listener.executor.lock()->post([accept = listener.accept, peer] { accept(peer); });
  member->settle(socket, 0);
}

void World::weatherChanged() {
  for (const auto& [member, socket] : std::exchange(waiting_, {})) {
    const auto program = member.lock();
    const auto end = socket.lock();
    if (program && end) knock(program, end);
  }
  std::erase_if(connections_, [](const auto& each) { return each.expired(); });
  for (const auto& each : std::vector(connections_)) {
    const auto connection = each.lock();
    connection->up->resume();
    connection->down->resume();
  }
}

void World::cut(const std::string& address) {
  for (const auto& each : std::exchange(connections_, {})) {
    const auto connection = each.lock();
    if (!connection) continue;
    if (!address.empty() && connection->server != address) {
      connections_.push_back(each);
      continue;
    }
    connection->up->put(Wire::Kind::reset);
    connection->down->put(Wire::Kind::reset);
  }
}

Member::~Member() {
  for (const auto& [descriptor, socket] : sockets_) {
    if (socket->connection) socket->connection->up->put(Wire::Kind::reset);
  }
}

std::shared_ptr<Socket> Member::find(int64_t descriptor) const {
  const auto found = sockets_.find(descriptor);
  return found == sockets_.end() ? nullptr : found->second;
}

int64_t Member::create(XPTransport transport, bool, int family) {
  if (transport != XPTransport::tcp) return -1;
  const auto socket = std::make_shared<Socket>();
  socket->family = family;
  socket->executor = base::Executor::current();
  socket->local = xpnet_strtoip6(kPhoneIPv4, kOwnAddress)->withPort(++lastPort_);
  sockets_[++lastDescriptor_] = socket;
  return lastDescriptor_;
}

bool Member::close(int64_t descriptor) {
  const auto socket = find(descriptor);
  if (!socket) return false;
  if (socket->connection) socket->connection->up->put(Wire::Kind::end);
  sockets_.erase(descriptor);
  return true;
}

int Member::connect(int64_t descriptor, const XPAddress& address) {
  const auto socket = find(descriptor);
  const auto executor = socket ? socket->executor.lock() : nullptr;
  if (!executor) return kNotConnected;
  const auto weather = world_->weatherOf(xpnet_iptostr6(address));
  if (weather.answer == SimulatedNetwork::Answer::offline) return kNoNetwork;
  socket->remote = address;
  socket->state = Socket::State::connecting;
  executor->postAfter(weather.delay * 2, [member = weak_from_this(), weak = std::weak_ptr(socket)] {
    const auto self = member.lock();
    const auto end = weak.lock();
    if (self && end) self->world_->knock(self, end);
  });
  return 0;
}

/// The attempt has ended, or the connection has broken off.
void Member::settle(const std::shared_ptr<Socket>& socket, int error) {
  socket->error = error;
  socket->state = error == 0 ? Socket::State::connected : Socket::State::failed;
  if (error != 0) socket->connection = nullptr;
  wakePumps();
}

int Member::takeError(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? std::exchange(socket->error, 0) : 0;
}

XPTransfer Member::send(int64_t descriptor, std::string_view bytes) {
  const auto socket = find(descriptor);
  if (!socket || socket->state == Socket::State::fresh) return {0, kNotConnected};
  if (socket->state == Socket::State::connecting) return {0, kAgain};
  if (!socket->connection) return {0, kReset};
  socket->connection->up->put(Wire::Kind::bytes, std::string(bytes));
  return {bytes.size(), 0};
}

XPTransfer Member::peek(int64_t descriptor, char* buffer, size_t size) {
  const auto socket = find(descriptor);
  if (!socket) return {0, kNotConnected};
  const size_t count = std::min(size, socket->inbox.size());
  std::copy_n(socket->inbox.data(), count, buffer);
  if (count > 0) return {count, 0};
  if (socket->state == Socket::State::failed) return {0, socket->error};
  return {0, socket->ended ? 0 : kAgain};
}

XPTransfer Member::receive(int64_t descriptor, char* buffer, size_t size) {
  const XPTransfer taken = peek(descriptor, buffer, size);
  if (taken.bytes > 0) find(descriptor)->inbox.erase(0, taken.bytes);
  return taken;
}

size_t Member::unread(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? socket->inbox.size() : 0;
}

XPAddress Member::peerName(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket && socket->state == Socket::State::connected ? socket->remote : XPAddress();
}

XPAddress Member::socketName(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? socket->local : XPAddress();
}

std::vector<XPAddress> Member::lookUp(const std::string& host, int family) {
  std::vector<std::string> texts = world_->addressesOf(host);
  if (texts.empty()) texts = {host};
  std::vector<XPAddress> addresses;
  for (const std::string& text : texts) {
    const int kind = text.find(':') == std::string::npos ? kPhoneIPv4 : kPhoneIPv6;
    const auto address = xpnet_strtoip6(kind, text);
    if (address && (family == AF_UNSPEC || family == address->raw()->sa_family)) {
      addresses.push_back(*address);
    }
  }
  return addresses;
}

int Member::readyOf(int64_t descriptor) const {
  const auto socket = find(descriptor);
  if (!socket) return XPEvent::kError;
  const bool readable = socket->ended || !socket->inbox.empty();
  if (socket->state == Socket::State::connected) {
    return XPEvent::kWrite | (readable ? XPEvent::kRead : 0);
  }
  if (socket->state != Socket::State::failed) return 0;
  return socket->inbox.empty() ? XPEvent::kError : XPEvent::kRead;  // what arrived is read first
}

void Member::wakePumps() {
  std::erase_if(pumps_, [](const auto& each) { return each.expired(); });
  for (const auto& each : std::vector(pumps_)) each.lock()->wake();
}

base::ExecutorPtr Member::makeExecutor(std::string name, std::shared_ptr<xpfe> pump) {
  const base::ExecutorPtr executor = base::makeExecutor(std::move(name));
  const auto driver = std::make_shared<SimulatedPump>(
      std::move(pump), executor, [weak = weak_from_this()](int64_t descriptor) {
        const auto self = weak.lock();
        return self ? self->readyOf(descriptor) : 0;
      });
  driver->start();
  pumps_.push_back(driver);
  return executor;
}

}  // namespace

std::shared_ptr<SimulatedNetwork> SimulatedNetwork::make() {
  return std::make_shared<World>();
}

}  // namespace runtime
