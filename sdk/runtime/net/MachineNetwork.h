#pragma once

#include "sdk/runtime/net/Network.h"

namespace runtime {

/// The network of this machine.
class MachineNetwork final : public Network {
 public:
  int64_t create(XPTransport transport, bool reuse, int family) override;
  bool close(int64_t descriptor) override;
  int connect(int64_t descriptor, const XPAddress& address) override;
  bool bind(int64_t descriptor, const XPAddress& address) override;
  int takeError(int64_t descriptor) override;
  XPTransfer send(int64_t descriptor, std::string_view bytes) override;
  XPTransfer receive(int64_t descriptor, char* buffer, size_t size) override;
  XPTransfer peek(int64_t descriptor, char* buffer, size_t size) override;
  size_t unread(int64_t descriptor) override;
  XPAddress peerName(int64_t descriptor) override;
  XPAddress socketName(int64_t descriptor) override;
  bool setOption(int64_t descriptor, Option option, int value) override;
  int option(int64_t descriptor, Option option) override;
  std::vector<XPAddress> lookUp(const std::string& host, int family) override;
  XPIpStack ipStack() override;
  base::ExecutorPtr makeExecutor(std::string name, std::shared_ptr<xpfe> pump) override;
};

}  // namespace runtime
