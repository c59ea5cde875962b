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
  virtual bool rxProxyProtocolCanInitWithRequest(const platform::HttpRequest&) const {
    return true;
  }
  virtual platform::HttpHeaders rxProxyProtocolAddCustomHTTPHeader(
      const platform::HttpRequest&) const {
    return {};
  }

  virtual void rxProxyProtocolDidInitialized() {}
  /// False ends the load as cancelled.
  virtual bool rxProxyProtocolShouldStartLoading() { return true; }
  virtual void rxProxyProtocolDidStartLoading() {}
  /// The time from the user's action to the start of the direct transfer.
  virtual void rxProxyProtocolDidResolveDNS(double /*seconds*/) {}
  /// False ends the load: with the error if one is set, else with this response and no body.
  virtual bool rxProxyProtocolDidReceiveResponse(platform::HttpResponse&, platform::Error&) {
    return true;
  }
  virtual QByteArray rxProxyProtocolDidReceiveData(const QByteArray& data) { return data; }
  virtual void rxProxyProtocolWillSendRequest(platform::HttpRequest& /*next*/,
                                              const platform::HttpResponse& /*redirect*/) {}
  virtual void rxProxyProtocolDidFinishLoading() {}
  virtual void rxProxyProtocolDidFailWithError(const platform::Error&) {}
  virtual void rxProxyProtocolDidStopLoading() {}
};

}  // namespace webnet
