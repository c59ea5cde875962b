#pragma once

#include <memory>

#include "sdk/link/session/QelConnectionBase.h"
#include "sdk/link/session/TlvHelper.h"
#include "sdk/runtime/CXPCombineTCPSocket.h"

/// Frames over one TCP socket. Connects once: after DisConnected its owner makes another one. What
/// was under way then is dropped without an event for each frame.
class QelTcpConnection final : public QelConnectionBase, private CXPICombineTCPSocketSink {
 public:
  explicit QelTcpConnection(QelContext* context);
  ~QelTcpConnection() override;

  /// A host name is resolved first, off the SDK task and within the same time-out.
  void connect(const std::string& address, uint16_t port, base::Millis timeout);

  void send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
            base::Millis timeout) override;
  void cancelPacket(int64_t seqNo) override;

 private:
  void OnRecv(std::string_view frame, CXPCombineTCPSocket& socket) override;
  void OnSend(CXPCombineTCPSocket& socket) override;
  void OnClose(CXPCombineTCPSocket& socket) override;

  void resolveAndConnect();
  void connectTo(const std::string& ip);
  /// Writes the first frame that waits, unless the one before is still being written.
  void realSend();
  void connected();
  void disconnected(int error);
  void packetTimeout(int64_t seqNo);
  void expectNextFrame();
  QelDataPtr result(int64_t seqNo) const;
  void addAddresses(QelData& data) const;

  std::unique_ptr<CXPCombineTCPSocket> socket_;
  std::string localIp_;
  uint16_t localPort_ = 0;
  qel::Alarm connectTimer_;
  /// Written, without a response yet.
  Queue readQueue_;
  TlvHelper frames_;
};
