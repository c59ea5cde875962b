#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/Executor.h"
#include "sdk/runtime/XpSocket.h"
#include "sdk/runtime/xpfe.h"

namespace runtime {

/// What the sockets of a program stand on: this machine's network, or one inside a simulation. The
/// free functions of XpSocket.h and XpNet.h are its face and tell what each call answers.
class Network {
 public:
  virtual ~Network() = default;

  virtual int64_t create(XPTransport transport, bool reuse, int family) = 0;
  virtual bool close(int64_t descriptor) = 0;
  virtual int connect(int64_t descriptor, const XPAddress& address) = 0;
  virtual bool bind(int64_t descriptor, const XPAddress& address) = 0;
  virtual int takeError(int64_t descriptor) = 0;
  virtual XPTransfer send(int64_t descriptor, std::string_view bytes) = 0;
  virtual XPTransfer receive(int64_t descriptor, char* buffer, size_t size) = 0;
  virtual XPTransfer peek(int64_t descriptor, char* buffer, size_t size) = 0;
  virtual size_t unread(int64_t descriptor) = 0;
  virtual XPAddress peerName(int64_t descriptor) = 0;
  virtual XPAddress socketName(int64_t descriptor) = 0;

  enum class Option { sendBuffer, receiveBuffer, noDelay, maxSegment, acknowledgeTimeout };
  virtual bool setOption(int64_t descriptor, Option option, int value) = 0;
  /// -1 when unknown.
  virtual int option(int64_t descriptor, Option option) = 0;

  /// All addresses of the host, of the family if it is not AF_UNSPEC. Blocks.
  virtual std::vector<XPAddress> lookUp(const std::string& host, int family) = 0;
  virtual XPIpStack ipStack() = 0;

  /// The thread of an I/O task: runs its blocks and hands the pump what is ready.
  virtual base::ExecutorPtr makeExecutor(std::string name, std::shared_ptr<xpfe> pump) = 0;

  /// Of the running program.
  static Network& current();
  /// From now on; none is this machine's.
  static void use(std::shared_ptr<Network> network);
};

}  // namespace runtime
