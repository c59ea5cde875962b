#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "sdk/runtime/CScopeCall.h"
#include "sdk/runtime/CXPTCPSocket.h"

class CXPCombineTCPSocket;

class CXPICombineTCPSocketSink {
 public:
  virtual ~CXPICombineTCPSocketSink() = default;
  /// One whole packet with its head; the bytes last until the call ends.
  virtual void OnRecv(std::string_view packet, CXPCombineTCPSocket& socket) = 0;
  /// The socket can take the next packet. The first time also tells that it is connected.
  virtual void OnSend(CXPCombineTCPSocket&) {}
  /// The peer ended, the connection broke or a packet was malformed. LastError tells the reason in
  /// the phone's numbers, 0 when there is none.
  virtual void OnClose(CXPCombineTCPSocket&) {}
};

/// A TCP connection that carries packets: cuts what arrives, keeps the unsent rest of one packet.
/// Lives on the I/O task that it was made on. The sink may destroy the socket in any of its calls.
class CXPCombineTCPSocket final : private CXPITCPSocketSink {
 public:
  /// Packets are shorter than this.
  static constexpr uint32_t kMaxPacket = 0x100000;
  /// Reads a packet's whole length, head included, out of its head; nullopt when it is no head.
  using PacketLength = std::function<std::optional<uint32_t>(std::string_view head)>;

  CXPCombineTCPSocket();
  ~CXPCombineTCPSocket() override;

  void SetSink(std::weak_ptr<CXPICombineTCPSocketSink> sink) { sink_ = std::move(sink); }
  /// False when the head's length is 0 or above the buffer's. Holds from the next packet on.
  bool SetCombineInfo(uint32_t headLength, PacketLength packetLength, uint32_t bufferSize);

  /// Takes over a connected descriptor, or one that is about to be.
  bool Attach(int64_t descriptor);
  int64_t Detach() { return socket_.Detach(); }
  /// No call of the sink follows.
  bool Close() { return socket_.Close(); }
  int64_t NativeSocket() const { return socket_.NativeSocket(); }
  int LastError() const;

  /// The packet's length when it was sent or kept to be sent; 0 when it was refused: too long, or
  /// the rest of the one before still waits for OnSend.
  size_t Send(std::string_view packet);

  /// Empty when there is none.
  XPAddress GetSocketName() const { return xpsocket_getsockname6(NativeSocket()); }
  XPAddress GetPeerName() const { return xpsocket_getpeername6(NativeSocket()); }
  bool SetNoDelay(bool on) { return xpsocket_setnodelay(NativeSocket(), on); }

 private:
  void OnRecv(CXPTCPSocket&) override;
  void OnSend(CXPTCPSocket&) override;
  void OnClose(CXPTCPSocket&) override;

  bool ReadPacket();
  bool ReadUpTo(uint32_t size);
  bool ReadHead();
  void Reject();
  void Deliver();
  void SendRest();
  size_t Keep(const XPTransfer& transfer);

  std::weak_ptr<CXPICombineTCPSocketSink> sink_;
  PacketLength packetLength_;
  uint32_t headLength_ = 0;
  uint32_t bufferSize_ = 0;

  std::string received_;  // kept as large as it ever had to be; filled_ bytes count
  uint32_t filled_ = 0;
  uint32_t total_ = 0;  // of the packet that arrives; 0 until its head is complete
  std::string unsent_;
  size_t sent_ = 0;        // of unsent_
  int transferError_ = 0;  // the first; the system tells it no second time

  CXPTCPSocket socket_;
  CScopeSource scope_;
};
