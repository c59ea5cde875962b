#pragma once

#include "base/Deployment.h"
#include "service/webnet/AccelerationProxy.h"
#include "service/webnet/ConfigServer.h"
#include "service/webnet/DnsServer.h"
#include "service/webnet/EnvelopeServer.h"

namespace service {

/// The servers of the web view library, on three loopback ports: DNS, the proxy, and one for
/// envelopes, configuration and reports. Proxy and DNS lead to the cloud at home and nowhere else.
class WebNetServers {
 public:
  /// What the proxy stands in front of.
  struct Origin {
    uint16_t port = 0;
    /// nullopt for what phones should fetch directly.
    std::function<std::optional<base::HttpResponse>(const base::HttpRequest&)> answer;
  };

  /// Keys are kept in the cloud's folder. Takes the ports that the deployment names, where they are
  /// free, and writes all that phones need into it.
  WebNetServers(const std::filesystem::path& folder, base::Deployment& deployment, Origin origin);

 private:
  base::HttpResponse answer(const base::HttpRequest& request);
  base::HttpResponse answerAsProxy(const base::HttpRequest& request) const;

  const std::string domain_;
  const Origin origin_;
  std::mutex startMutex_;  // requests wait until the servers know each other's ports
  std::unique_ptr<EnvelopeServer> envelopes_;
  std::unique_ptr<ConfigServer> config_;
  std::unique_ptr<DnsServer> dns_;
  std::unique_ptr<AccelerationProxy> proxy_;
  std::unique_ptr<base::HttpServer> http_;
};

}  // namespace service
