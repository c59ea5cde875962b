#pragma once

#include <thread>

#include "base/net/LoopbackServer.h"

namespace service {

/// Whether the host is the domain or lies below it, whatever its case.
bool isInDomain(std::string_view host, const std::string& domain);

/// A DNS server on a loopback UDP port, on a thread of its own. It knows one domain, all of whose
/// hosts are this machine, and refuses every other question.
class DnsServer {
 public:
  /// Port 0 takes a free one. Throws std::system_error when the port is taken.
  DnsServer(std::string domain, uint16_t port);
  ~DnsServer();

  uint16_t port() const { return port_; }

 private:
  void serve(const std::stop_token& stop) const;
  /// Empty for a datagram that is no query.
  std::string respond(std::string_view datagram) const;

  const std::string domain_;
  base::Connection socket_;
  uint16_t port_ = 0;
  std::jthread thread_;
};

}  // namespace service
