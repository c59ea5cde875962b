#pragma once

#include <list>
#include <memory>
#include <string>

#include "sdk/link/session/QelConnectionBase.h"
#include "sdk/runtime/CXPHttpClient.h"

/// Frames as HTTP posts, for networks that let nothing else through: each frame is the body of one
/// request, the response that of its response. Counts as connected until a server cannot be
/// reached.
class QelHTTPConnection final : public QelConnectionBase, private IHttpClientSink {
 public:
  explicit QelHTTPConnection(QelContext* context);
  ~QelHTTPConnection() override;

  /// The server that takes the posts. No connection is made before the first frame.
  void connect(const std::string& address, uint16_t port);

  void send(const QelDataPtr& frame, int64_t seqNo, QelReqPriority priority,
            base::Millis timeout) override;
  void cancelPacket(int64_t seqNo) override;

 private:
  /// So many posts run at once; further frames wait.
  static constexpr size_t kMostExchanges = 5;

  using Client = std::unique_ptr<CXPHttpClient>;
  struct Exchange {
    Client client;
    QelPacketPtr packet;
    int64_t answerBeginMs = 0;
    /// Past the packet's time-out it holds up no other frame, but its response is still taken.
    bool isOverdue = false;
  };

  void OnDownloadStart(IHttpClient& client, uint64_t done, uint64_t total) override;
  void OnDownloadComplete(IHttpClient& client, HttpResult result) override;

  void sendWaitingPackets();
  void start(const QelPacketPtr& packet);
  void deliver(const Exchange& exchange, const std::string& response);
  void fail(const QelWritePacket& packet);
  void packetTimeout(int64_t seqNo);
  void disconnected();
  std::list<Exchange>::iterator find(const IHttpClient& client);
  Client takeClient();
  QelDataPtr result(int64_t seqNo) const;

  std::list<Exchange> exchanges_;
  /// They keep their connection to the server for the next frame.
  std::list<Client> idleClients_;
};
