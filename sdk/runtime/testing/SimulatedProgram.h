#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "sdk/runtime/net/Network.h"
#include "sdk/runtime/testing/SimulatedPump.h"
#include "sdk/runtime/testing/SimulatedWire.h"

namespace runtime {

class SimulatedWorld;

/// The client's end of a connection.
struct SimulatedSocket {
  enum class State { fresh, connecting, connected, failed } state = State::fresh;
  XPAddress local, remote;
  std::shared_ptr<SimulatedConnection> connection;
  std::weak_ptr<base::Executor> executor;
  std::string inbox;
  bool ended = false;
  base::Millis acknowledgeTimeout{0};
  int maxSegment = 1460;
  int error = 0;
  base::Block onChange;
};

/// What one program sees of the network. Goes with the program, and its connections with it.
class SimulatedProgram final : public Network,
                               public std::enable_shared_from_this<SimulatedProgram> {
 public:
  explicit SimulatedProgram(std::shared_ptr<SimulatedWorld> world) : world_(std::move(world)) {}
  ~SimulatedProgram() override;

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
  /// All but the time-out and the segments' size do nothing here.
  bool setOption(int64_t descriptor, Option option, int value) override;
  int option(int64_t, Option) override { return -1; }
  std::vector<XPAddress> lookUp(const std::string& host, int family) override;
  XPIpStack ipStack() override { return XPIpStack::ipv4; }
  base::ExecutorPtr makeExecutor(std::string name, std::shared_ptr<xpfe> pump) override;

  /// For sockets without a pump: called when the state changes or bytes arrive.
  void watch(int64_t descriptor, base::Block onChange);
  /// The attempt to connect has ended, or the connection has broken off.
  void settle(const std::shared_ptr<SimulatedSocket>& socket, int error);
  /// Something may be ready that was not.
  void wakePumps();

 private:
  std::shared_ptr<SimulatedSocket> find(int64_t descriptor) const;
  int readyOf(int64_t descriptor) const;
  /// Breaks the connection off unless this has arrived by then.
  void expectArrival(const std::shared_ptr<SimulatedSocket>& socket, uint64_t number);

  const std::shared_ptr<SimulatedWorld> world_;
  std::map<int64_t, std::shared_ptr<SimulatedSocket>> sockets_;
  std::vector<std::weak_ptr<SimulatedPump>> pumps_;
  int64_t lastDescriptor_ = 1'000'000;  // far from those of real files
  uint16_t lastPort_ = 40'000;
};

}  // namespace runtime
