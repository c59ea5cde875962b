#pragma once

#include <memory>
#include <utility>

#include "sdk/runtime/CXPITCPCnnSocket.h"
#include "sdk/runtime/CXPTaskIO.h"

/// Hears of a connection that somebody else has opened.
class CXPIReverseTcpSocketCreaterSink {
 public:
  virtual ~CXPIReverseTcpSocketCreaterSink() = default;
  /// Any thread. The cookie is that of the request.
  virtual void OnCreatReverseTcpSocket(bool ok, int64_t descriptor, uint32_t cookie) = 0;
};

/// Opens connections for others, for example from inside a tunnel.
class CXPIReverseTcpSocketCreater {
 public:
  virtual ~CXPIReverseTcpSocketCreater() = default;
  virtual void Request(const std::string& address, uint16_t port, uint32_t cookie,
                       std::weak_ptr<CXPIReverseTcpSocketCreaterSink> sink,
                       base::Millis timeout) = 0;
  virtual void Cancel(uint32_t cookie) = 0;
};

/// A connecting socket whose connection comes from a creator outside. The app does not use it yet.
class CXPReverseTCPCnnSocket final : public CXPITCPCnnSocket {
 public:
  CXPReverseTCPCnnSocket(std::shared_ptr<CXPIReverseTcpSocketCreater> creator,
                         CScopePtr<CXPTaskIO> task);
  ~CXPReverseTCPCnnSocket() override;

  void SetSink(CXPITCPCnnSocketSink* sink) override { sink_ = sink; }
  bool Connect(const std::string& host, uint16_t port, base::Millis timeout) override;
  int64_t Detach() override { return std::exchange(descriptor_, -1); }

 private:
  class Inbox;
  void Delivered(bool ok, int64_t descriptor, uint32_t cookie);

  const std::shared_ptr<CXPIReverseTcpSocketCreater> creator_;
  const std::shared_ptr<Inbox> inbox_;
  CXPITCPCnnSocketSink* sink_ = nullptr;
  uint32_t cookie_ = 0;
  int64_t descriptor_ = -1;
};
