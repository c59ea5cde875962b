#pragma once

#include <QHash>
#include <mutex>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/net/HttpClient.h"

namespace webnet {

/// Why a request goes straight to its origin.
enum class DirectReason {
  none = 0,  // it goes through the proxy
  https = 101,
  subResource = 102,
  systemProxy = 103,
  accelerationOff = 104,
  proxyUnavailable = 105,
  listedAsDirect = 106,
  notByDefault = 108,
  largeBody = 109,
  noProxySet = 301,
};

/// Decides which requests go through the acceleration proxy, and looks after that server: a failed
/// one is left, and none is used again before it has answered a probe. Shared.
class RXProxyManager : public std::enable_shared_from_this<RXProxyManager> {
 public:
  /// Hears from now on where the proxy is. Main thread.
  RXProxyManager();

  // Any thread.

  DirectReason directReason(const platform::HttpRequest& request, bool isMainResource) const;
  /// The request with the headers that the proxy wants.
  static platform::HttpRequest buildRXproxyRequest(platform::HttpRequest request,
                                                   bool isMainResource,
                                                   const QString& mainDocumentURL);
  /// Learns from a response of the proxy which of the site's sub-resources go direct.
  void addRXproxyInfo(const platform::HttpHeaders& headers, const QString& url);

  // Main thread.

  void turnToNextProxyIp();
  void checkIfNeedProbeSpdyServerOnDirectConnectSuccess();

 private:
  void resetProxyHostPort();
  bool isSubResourceDir(const platform::HttpRequest& request) const;
  bool isProbing() const { return probe_ || probeTimer_.isActive(); }
  void startProbeSpdyServer(bool immediate);
  void stopProbeSpdyServer();
  void probeSpdyServer();

  mutable std::mutex mutex_;
  QHash<QString, int> dirSubResSites_;
  platform::Timer probeTimer_;
  std::shared_ptr<platform::HttpCall> probe_;
  platform::Observer observer_;
};

}  // namespace webnet
