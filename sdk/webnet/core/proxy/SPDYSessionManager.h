#pragma once

#include "sdk/webnet/core/proxy/SPDYSession.h"

namespace webnet {

/// The requests for one proxy server: they wait here, by priority, until the session of the present
/// network has room. Wi-Fi and cellular each have a session of their own. Lives on the network
/// queue.
class SPDYSessionManager final : private SPDYSessionDelegate {
 public:
  SPDYSessionManager(QString server, platform::Queue queue)
      : server_(std::move(server)), queue_(std::move(queue)) {}

  void doSpdyPreConnect() { activeSession(); }
  void queueStream(const SPDYStreamPtr& stream);
  void streamCanceled(const SPDYStreamPtr& stream);
  /// No connection outlives its network.
  void networkLost();

 private:
  struct Pooled {
    std::shared_ptr<SPDYSession> session;
    bool isCellular = false;
  };

  std::shared_ptr<SPDYSession> activeSession();
  void dispatch();

  void capacityIncreased() override { dispatch(); }
  void refusedStream(const SPDYStreamPtr& stream) override;
  void sessionClosed(const SPDYSession& session, const platform::Error& error) override;

  const QString server_;
  const platform::Queue queue_;
  std::vector<Pooled> pool_;
  std::multimap<int, SPDYStreamPtr> pendingStreams_;
};

}  // namespace webnet
