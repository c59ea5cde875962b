#pragma once

#include "base/Deployment.h"
#include "base/net/HttpServer.h"
#include "service/webnet/ConfigServer.h"
#include "service/webnet/EnvelopeServer.h"

namespace service {

/// The servers of the web view library: envelopes, configuration and reports, the proxy, and DNS.
/// Phones reach them where they reach the cloud. Proxy and DNS lead to it and nowhere else. Any
/// thread.
class WebNetServers {
 public:
  /// What the proxy stands in front of.
  struct Origin {
    uint16_t port = 0;
    std::function<base::HttpResponse(const base::HttpRequest&)> answer;
  };

  /// Keys are kept in the cloud's folder. Writes all that phones need into the deployment.
  WebNetServers(const std::filesystem::path& folder, base::Deployment& deployment, Origin origin);

  /// By path.
  std::map<std::string, std::function<base::HttpResponse(const base::HttpRequest&)>> handlers();
  base::LoopbackServer::Handler proxy() const;
  /// One question for each connection.
  base::LoopbackServer::Handler dns() const;

 private:
  base::HttpResponse answerAsProxy(const base::HttpRequest& request) const;

  const std::string domain_;
  const Origin origin_;
  EnvelopeServer envelopes_;
  ConfigServer config_;
};

}  // namespace service
