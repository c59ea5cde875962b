#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "sdk/runtime/CXPITCPCnnSocket.h"

class CHttpTCPConnectorSink {
 public:
  virtual ~CHttpTCPConnectorSink() = default;
  /// Once: with a connected descriptor, or -1 when no address could be reached.
  virtual void OnConnected(int64_t descriptor) = 0;
};

/// Connects to the first address that answers, of all that the hosts have. Each address gets the
/// whole time-out. Lives on an I/O task.
class CHttpTCPConnector final : private CXPITCPCnnSocketSink {
 public:
  CHttpTCPConnector(CHttpTCPConnectorSink* sink, uint64_t logId, bool useProxy)
      : sink_(sink), logId_(logId), useProxy_(useProxy) {}

  void SetIpAndPort2Bind(const std::string& address, uint16_t port);
  void SetMaxSegment(int size) { maxSegment_ = size; }
  /// False when nothing could be started; then no call of the sink follows. Looks names up, which
  /// blocks.
  bool Connect(const std::vector<std::string>& hosts, uint16_t port, base::Millis timeout);

 private:
  void OnConnected(bool ok, CXPITCPCnnSocket& socket, bool closed) override;
  void CollectAddresses(const std::vector<std::string>& hosts);
  bool ConnectNext();

  CHttpTCPConnectorSink* const sink_;
  const uint64_t logId_;
  const bool useProxy_;
  std::string bindAddress_;
  uint16_t bindPort_ = 0;
  int maxSegment_ = 0;
  std::deque<std::string> addresses_;  // still to be tried
  uint16_t port_ = 0;
  base::Millis timeout_{0};
  std::unique_ptr<CXPITCPCnnSocket> socket_;
};
