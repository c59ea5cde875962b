#pragma once

#include <cstdint>
#include <string>

class CXPHttpClient;
using IHttpClient = CXPHttpClient;

/// How an exchange ended, as OnDownloadComplete tells it.
enum class HttpResult : uint32_t {
  success = 0,
  notModified = 1,   // status 304; counts as success
  failed = 2,        // malformed response, unexpected status, too many redirects
  refused = 3,       // status 401 or 402, or cut off before a usable response
  storage = 4,       // the response could not be kept
  noConnection = 5,  // no server reached within the tries
  notFound = 7,      // status 404, or a redirect to nowhere
  unavailable = 8,   // status 503
  badRequest = 10,   // the address or the file to send is unusable
};

/// Hears how an exchange goes, on the client's owner task.
class IHttpClientSink {
 public:
  virtual ~IHttpClientSink() = default;

  // These need their bit in the event mask.
  virtual void OnConnecting(IHttpClient&, const std::string& /*host*/) {}
  virtual void OnConnected(IHttpClient&) {}
  virtual void OnDownloadStart(IHttpClient&, uint64_t /*done*/, uint64_t /*total*/) {}
  /// The speed is in bytes per second, the delta what moved since the last report.
  virtual void OnProgress(IHttpClient&, uint64_t /*done*/, uint64_t /*total*/, uint32_t /*speed*/,
                          uint64_t /*delta*/) {}

  /// The sink may change where the redirect leads.
  virtual void OnRedirected(IHttpClient&, std::string& /*url*/) {}
  /// Once for each exchange that was not cancelled. The next one may be started here.
  virtual void OnDownloadComplete(IHttpClient&, HttpResult result) = 0;
};
