#pragma once

#include "sdk/runtime/CXPFESocket.h"
#include "sdk/runtime/CXPITCPCnnSocket.h"

namespace runtime {

/// What all connecting sockets share: one connection with a time-out for each silence, and one
/// report at the end.
class CnnSocket : public CXPITCPCnnSocket, private CXPFESocketSink {
 public:
  void SetSink(CXPITCPCnnSocketSink* sink) final { sink_ = sink; }
  void SetMaxSegment(int size) final { maxSegment_ = size; }
  bool Connect(const std::string& host, uint16_t port, base::Millis timeout) final;
  int64_t Detach() final { return events_.Detach(); }

 protected:
  struct Target {
    std::string host;
    uint16_t port = 0;
  };

  CnnSocket() : events_(this) {}

  /// Where the connection really goes.
  virtual Target ConnectTarget() const { return target_; }
  /// Called with the new socket before it connects.
  virtual void Prepare(int64_t) {}
  virtual void Connected() = 0;
  virtual void Received() {}

  /// False when nothing was started.
  bool Open();
  /// Sends all at once and waits for the response; reports a failure by itself.
  void Ask(std::string_view bytes);
  void AwaitResponse();
  /// The last thing to do: the sink may destroy the socket.
  void Report(bool ok, bool closed = false);

  const Target& TargetHost() const { return target_; }
  int64_t Descriptor() const { return events_.Descriptor(); }

 private:
  void OnRecv() final { Received(); }
  void OnSend() final { Connected(); }
  void OnClose() final { Report(false, true); }
  void OnTimeout() final { Report(false, false); }

  CXPFESocket events_;
  CXPITCPCnnSocketSink* sink_ = nullptr;
  Target target_;
  int maxSegment_ = 0;
  base::Millis timeout_{0};
};

}  // namespace runtime
