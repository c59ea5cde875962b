#pragma once

#include <cstdint>
#include <string>

#include "base/Clock.h"

class CXPITCPCnnSocket;

class CXPITCPCnnSocketSink {
 public:
  virtual ~CXPITCPCnnSocketSink() = default;
  /// Called once. Closed tells a connection that was refused or broke off from one that took too
  /// long. The sink may destroy the socket here.
  virtual void OnConnected(bool ok, CXPITCPCnnSocket& socket, bool closed) = 0;
};

/// Opens one connection, straight or through a proxy, and hands its descriptor over. Lives on the
/// I/O task that it was made on.
class CXPITCPCnnSocket {
 public:
  virtual ~CXPITCPCnnSocket() = default;

  /// The local end of the connection; proxies ignore it.
  virtual void SetIpAndPort2Bind(const std::string&, uint16_t) {}
  /// The largest TCP segments of the connection; 0 leaves that to the system.
  virtual void SetMaxSegment(int) {}
  virtual void SetSink(CXPITCPCnnSocketSink* sink) = 0;
  /// False when nothing was started; then no report follows.
  virtual bool Connect(const std::string& host, uint16_t port, base::Millis timeout) = 0;
  /// After success: the connected descriptor, which is the caller's from now on.
  virtual int64_t Detach() = 0;
};
