#pragma once

#include "base/net/HttpServer.h"

namespace service {

/// The web view library's proxy: cleartext HTTP/2 on a loopback port. It opens no connection of its
/// own; a handler answers each request, side by side with the others.
class AccelerationProxy {
 public:
  /// The request's Host header is the authority that the phone asked for.
  using Handler = std::function<base::HttpResponse(const base::HttpRequest&)>;

  /// Port 0 takes a free one. Throws std::system_error when the port is taken.
  explicit AccelerationProxy(Handler handler, uint16_t port = 0);

  uint16_t port() const { return server_.port(); }
  /// Also for those who come through a SocketFolder.
  void listenIn(const std::filesystem::path& folder) { server_.listenIn(folder); }

 private:
  base::LoopbackServer server_;
};

}  // namespace service
