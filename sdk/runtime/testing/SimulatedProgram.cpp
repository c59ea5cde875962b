#include "sdk/runtime/testing/SimulatedProgram.h"

#include <algorithm>
#include <utility>

#include "base/PhoneErrors.h"
#include "base/Process.h"
#include "sdk/runtime/testing/SimulatedWorld.h"

namespace runtime {

SimulatedProgram::~SimulatedProgram() {
  for (const auto& [descriptor, socket] : sockets_) {
    if (socket->connection) socket->connection->up->put(SimulatedWire::Kind::reset);
  }
}

std::shared_ptr<SimulatedSocket> SimulatedProgram::find(int64_t descriptor) const {
  const auto found = sockets_.find(descriptor);
  return found == sockets_.end() ? nullptr : found->second;
}

int64_t SimulatedProgram::create(XPTransport transport, bool, int family) {
  if (transport != XPTransport::tcp) return -1;
  const auto socket = std::make_shared<SimulatedSocket>();
  socket->executor = base::Executor::current();
  const auto own = family == AF_INET6 ? xpnet_strtoip6(kPhoneIPv6, "fd00::10")
                                      : xpnet_strtoip6(kPhoneIPv4, "192.168.1.10");
  socket->local = own->withPort(++lastPort_);
  sockets_[++lastDescriptor_] = socket;
  return lastDescriptor_;
}

bool SimulatedProgram::close(int64_t descriptor) {
  const auto socket = find(descriptor);
  if (!socket) return false;
  if (socket->connection) socket->connection->up->put(SimulatedWire::Kind::end);
  sockets_.erase(descriptor);
  return true;
}

int SimulatedProgram::connect(int64_t descriptor, const XPAddress& address) {
  const auto socket = find(descriptor);
  const auto executor = socket ? socket->executor.lock() : nullptr;
  if (!executor) return base::PhoneErrno::notConnected;
  const auto conditions = world_->conditionsOf(xpnet_iptostr6(address));
  if (conditions.answer == SimulatedNetwork::Answer::offline) return base::PhoneErrno::noNetwork;
  socket->remote = address;
  socket->state = SimulatedSocket::State::connecting;
  executor->postAfter(conditions.delay * 2,
                      [member = weak_from_this(), weak = std::weak_ptr(socket)] {
                        const auto self = member.lock();
                        const auto end = weak.lock();
                        if (self && end) self->world_->connect(self, end);
                      });
  return 0;
}

void SimulatedProgram::watch(int64_t descriptor, base::Block onChange) {
  if (const auto socket = find(descriptor)) socket->onChange = std::move(onChange);
}

void SimulatedProgram::settle(const std::shared_ptr<SimulatedSocket>& socket, int error) {
  socket->error = error;
  socket->state = error == 0 ? SimulatedSocket::State::connected : SimulatedSocket::State::failed;
  if (error != 0) socket->connection = nullptr;
  if (socket->onChange) socket->onChange();
  wakePumps();
}

int SimulatedProgram::takeError(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? std::exchange(socket->error, 0) : 0;
}

XPTransfer SimulatedProgram::send(int64_t descriptor, std::string_view bytes) {
  const auto socket = find(descriptor);
  if (!socket || socket->state == SimulatedSocket::State::fresh)
    return {0, base::PhoneErrno::notConnected};
  if (socket->state == SimulatedSocket::State::connecting) return {0, base::PhoneErrno::tryAgain};
  if (!socket->connection) return {0, base::PhoneErrno::reset};
  const int largest = world_->conditionsOf(socket->connection->server).largestPacket;
  const int packet = static_cast<int>(std::min<size_t>(bytes.size(), socket->maxSegment));
  if (largest > 0 && packet > largest) socket->connection->up->forget();
  const auto number = socket->connection->up->put(SimulatedWire::Kind::bytes, std::string(bytes));
  if (socket->acknowledgeTimeout.count() > 0) expectArrival(socket, number);
  return {bytes.size(), 0};
}

void SimulatedProgram::expectArrival(const std::shared_ptr<SimulatedSocket>& socket,
                                     uint64_t number) {
  const auto executor = socket->executor.lock();
  if (!executor) return;
  executor->postAfter(socket->acknowledgeTimeout,
                      [member = weak_from_this(), weak = std::weak_ptr(socket), number] {
                        const auto self = member.lock();
                        const auto end = weak.lock();
                        if (!self || !end || !end->connection) return;
                        if (!end->connection->up->hasDelivered(number))
                          self->settle(end, base::PhoneErrno::timedOut);
                      });
}

bool SimulatedProgram::setOption(int64_t descriptor, Option option, int value) {
  const auto socket = find(descriptor);
  if (socket && option == Option::acknowledgeTimeout) {
    socket->acknowledgeTimeout = base::Millis(value);
  }
  const bool canStillBeAgreed = socket && socket->state == SimulatedSocket::State::fresh;
  if (canStillBeAgreed && option == Option::maxSegment) socket->maxSegment = value;
  return socket != nullptr;
}

XPTransfer SimulatedProgram::peek(int64_t descriptor, char* buffer, size_t size) {
  const auto socket = find(descriptor);
  if (!socket) return {0, base::PhoneErrno::notConnected};
  const size_t count = std::min(size, socket->inbox.size());
  std::copy_n(socket->inbox.data(), count, buffer);
  if (count > 0) return {count, 0};
  if (socket->state == SimulatedSocket::State::failed) return {0, socket->error};
  return {0, socket->ended ? 0 : base::PhoneErrno::tryAgain};
}

XPTransfer SimulatedProgram::receive(int64_t descriptor, char* buffer, size_t size) {
  const XPTransfer taken = peek(descriptor, buffer, size);
  if (taken.bytes > 0) find(descriptor)->inbox.erase(0, taken.bytes);
  return taken;
}

size_t SimulatedProgram::unread(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? socket->inbox.size() : 0;
}

XPAddress SimulatedProgram::peerName(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket && socket->state == SimulatedSocket::State::connected ? socket->remote
                                                                      : XPAddress();
}

XPAddress SimulatedProgram::socketName(int64_t descriptor) {
  const auto socket = find(descriptor);
  return socket ? socket->local : XPAddress();
}

std::vector<XPAddress> SimulatedProgram::lookUp(const std::string& host, int family) {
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

int SimulatedProgram::readyOf(int64_t descriptor) const {
  const auto socket = find(descriptor);
  if (!socket) return XPEvent::kError;
  const bool readable = socket->ended || !socket->inbox.empty();
  if (socket->state == SimulatedSocket::State::connected) {
    return XPEvent::kWrite | (readable ? XPEvent::kRead : 0);
  }
  if (socket->state != SimulatedSocket::State::failed) return 0;
  return socket->inbox.empty() ? XPEvent::kError : XPEvent::kRead;  // what arrived is read first
}

void SimulatedProgram::wakePumps() {
  std::erase_if(pumps_, [](const auto& each) { return each.expired(); });
  for (const auto& each : std::vector(pumps_)) each.lock()->wake();
}

base::ExecutorPtr SimulatedProgram::makeExecutor(std::string name, std::shared_ptr<xpfe> pump) {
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

}  // namespace runtime
