#pragma once

#include "platform/net/HttpClient.h"

namespace platform {

/// HTTP over libcurl: one multi handle on a thread of its own carries all requests. Connections are
/// kept and used again. Any thread.
class CurlTransport final : public HttpTransport {
 public:
  struct Options {
    /// A PEM file with the authorities to trust; the system's when empty.
    QString authorities;
  };

  CurlTransport() : CurlTransport(Options()) {}
  explicit CurlTransport(const Options& options);
  /// Cancels what still runs.
  ~CurlTransport() override;

  std::shared_ptr<HttpCall> start(const HttpRequest& request, HttpEvents events,
                                  const Queue& queue) override;

 private:
  class Engine;
  class Call;
  const std::shared_ptr<Engine> engine_;
};

}  // namespace platform
