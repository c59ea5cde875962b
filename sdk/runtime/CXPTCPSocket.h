#pragma once

#include <cstdint>
#include <string_view>

#include "sdk/runtime/CXPFESocket.h"

class CXPTCPSocket;

class CXPITCPSocketSink {
 public:
  virtual ~CXPITCPSocketSink() = default;
  virtual void OnRecv(CXPTCPSocket&) {}
  virtual void OnSend(CXPTCPSocket&) {}
  /// The descriptor is closed by now; LastError tells why.
  virtual void OnClose(CXPTCPSocket&) {}
};

/// A connected stream of bytes. Lives on the I/O task that it was made on.
class CXPTCPSocket final : private CXPFESocketSink {
 public:
  explicit CXPTCPSocket(CXPITCPSocketSink* sink = nullptr);

  /// The sink outlives the socket.
  void SetSink(CXPITCPSocketSink* sink) { sink_ = sink; }
  /// Takes the descriptor over and asks for its events; a connected one reports OnSend at once.
  bool Attach(int64_t descriptor);
  /// Gives the descriptor away, still open.
  int64_t Detach() { return events_.Detach(); }
  bool Close() { return events_.Close(); }
  int64_t NativeSocket() const { return events_.Descriptor(); }
  int LastError() const { return events_.LastError(); }

  /// Each send asks for one later OnSend.
  XPTransfer Send(std::string_view bytes);
  XPTransfer Recv(char* buffer, size_t size);

  size_t GetUnReadDataLen() const { return xpsocket_getunreaddatalen(NativeSocket()); }
  bool SelectEvent(int events, bool remove) { return events_.SelectEvent(events, remove); }

 private:
  void OnRecv() override;
  void OnSend() override;
  void OnClose() override;

  CXPFESocket events_;
  CXPITCPSocketSink* sink_;
};
