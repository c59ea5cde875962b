#pragma once

#include <atomic>
#include <map>

#include "platform/net/HttpClient.h"
#include "sdk/webnet/core/proxy/ResourceType.h"

namespace webnet {

class SPDYSessionManager;

/// The way to the acceleration proxy, whichever server that is at the moment. All of its work runs
/// on one network queue. Shared; any thread.
class SPDYProtocol : public std::enable_shared_from_this<SPDYProtocol> {
 public:
  /// "host:port". Connects ahead of need, unless the system has a proxy of its own.
  void setSPDYProxy(const QString& server);
  bool hadSetSPDYProxy() const { return hadSetSPDYProxy_; }

  /// Redirects are responses like any other. The type decides the priority.
  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request, ResourceType type,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue);

 private:
  class Call;

  void watchNetwork();

  const platform::Queue network_{QStringLiteral("webnet spdy")};
  std::atomic<bool> hadSetSPDYProxy_ = false;
  std::map<QString, std::shared_ptr<SPDYSessionManager>> managers_;
  std::shared_ptr<SPDYSessionManager> current_;
};

}  // namespace webnet
