#pragma once

#include "platform/net/HttpClient.h"

namespace webnet {

/// Sees every step of a load and may change what passes; this class changes nothing. Each load has
/// a worker of its own, which is called on the load's queue.
class RXProtocolWorker {
 public:
  using Maker = std::function<std::unique_ptr<RXProtocolWorker>()>;

  virtual ~RXProtocolWorker() = default;

  /// Asked of one more worker, which belongs to no load, on any thread.
  virtual bool canInitWithRequest(const platform::HttpRequest&) const { return true; }
  virtual platform::HttpHeaders addCustomHTTPHeader(const platform::HttpRequest&) const {
    return {};
  }

  virtual void didInitialize() {}
  /// False ends the load as cancelled.
  virtual bool shouldStartLoading() { return true; }
  virtual void didStartLoading() {}
  /// The time from the user's action to the start of the direct transfer.
  virtual void didResolveDNS(double /*seconds*/) {}
  /// False ends the load: with the error if one is set, else with this response and no body.
  virtual bool didReceiveResponse(platform::HttpResponse&, platform::Error&) { return true; }
  virtual QByteArray didReceiveData(const QByteArray& data) { return data; }
  virtual void willSendRequest(platform::HttpRequest& /*next*/,
                               const platform::HttpResponse& /*redirect*/) {}
  virtual void didFinishLoading() {}
  virtual void didFailWithError(const platform::Error&) {}
  virtual void didStopLoading() {}
};

}  // namespace webnet
