#pragma once

#include <atomic>

#include "sdk/webnet/core/load/RXProtocolWorker.h"
#include "sdk/webnet/core/load/ResumableBody.h"
#include "sdk/webnet/core/proxy/RXProxyManager.h"

namespace webnet {

/// One request of a web view, from the cache, through the proxy or direct. Each way falls back to
/// the next: proxy, resolved address, name. A body that broke off goes on where it stopped. What
/// may have changed something at the server is not sent again. Runs on the client's queue, so that
/// a slow client pauses the transfer; cancel() and abandon() are for any thread.
class RXProxyLoad final : public platform::HttpCall,
                          public std::enable_shared_from_this<RXProxyLoad> {
 public:
  /// What the request is to its page.
  struct Role {
    QString mainDocumentURL;
    bool isMainResource = false;
    std::optional<double> startTime;
    bool isUncached = false;
  };

  static std::shared_ptr<RXProxyLoad> start(platform::HttpRequest request, Role role,
                                            std::unique_ptr<RXProtocolWorker> worker,
                                            platform::HttpEvents client,
                                            const platform::Queue& queue);

  RXProxyLoad(platform::HttpRequest request, Role role, std::unique_ptr<RXProtocolWorker> worker,
              platform::HttpEvents client, const platform::Queue& queue);

  void cancel() override;
  void abandon() override;

 private:
  enum class Path { proxy, address, name };

  void startLoading();
  void sendRequestByRXProxy();
  void leaveSilentProxy();
  void sendRequestDirect();
  void didResolve(const std::optional<platform::HttpRequest>& rewritten);
  void send(const platform::HttpRequest& request, Path path);
  platform::HttpEvents transferEvents();
  void dropTransfer();
  bool isActive() const { return !isStopped_ && !hasEnded_; }

  void didReceiveResponse(platform::HttpResponse response);
  bool isRepeatable(const platform::Error& error) const;
  bool fallsBackOn(const platform::HttpResponse& response);
  void fallBack();
  void redirect(platform::HttpResponse response);
  void follow(platform::HttpRequest next, const platform::HttpResponse& response);
  void deliver(platform::HttpResponse response);
  void didReceiveData(const QByteArray& piece);
  void didEnd(const platform::Error& error);
  void fail(const platform::Error& error);
  void probeSPDYServerIfNeeded() const;
  void end(const platform::Error& error);

  const platform::HttpRequest request_;
  Role role_;
  const std::unique_ptr<RXProtocolWorker> worker_;
  platform::HttpEvents client_;
  const platform::Queue queue_;

  Path path_ = Path::name;
  QString proxy_;
  bool isResolving_ = false;
  QString address_;
  std::shared_ptr<platform::HttpCall> transfer_;
  DirectReason directReason_ = DirectReason::none;
  bool is803or805error_ = false;
  bool hasBeenSent_ = false;
  bool hasResponded_ = false;
  ResumableBody body_;
  bool hasEnded_ = false;
  std::atomic<bool> isStopped_ = false;
  std::atomic<bool> isAbandoned_ = false;
};

}  // namespace webnet
