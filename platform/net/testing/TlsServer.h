#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "base/net/HttpServer.h"

namespace platform::testing {

/// An HTTPS server on loopback whose certificate is good for one host name. Answers one request per
/// connection.
class TlsServer {
 public:
  using Handler = std::function<base::HttpResponse(const std::string& head)>;

  TlsServer(const std::string& hostName, Handler handler);
  ~TlsServer();

  uint16_t port() const { return server_->port(); }
  /// What clients must trust.
  const std::filesystem::path& authorityFile() const { return authority_; }

 private:
  struct Keys;
  void serve(base::Connection& connection) const;

  const Handler handler_;
  const std::unique_ptr<Keys> keys_;
  std::filesystem::path authority_;
  std::unique_ptr<base::LoopbackServer> server_;
};

}  // namespace platform::testing
