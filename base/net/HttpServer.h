#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "base/Text.h"
#include "base/net/ArrivingBytes.h"
#include "base/net/LoopbackServer.h"

namespace base {

struct IgnoringCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return toLower(a) < toLower(b); }
};
using HttpHeaders = std::multimap<std::string, std::string, IgnoringCase>;

struct HttpRequest {
  std::string method;
  /// As sent: path and query.
  std::string target;
  HttpHeaders headers;
  std::string body;
  /// What HttpAdmission gave for the body.
  std::shared_ptr<ArrivingBytes::Message> admission = {};

  std::string path() const { return target.substr(0, target.find('?')); }
  /// The decoded value of one part of the query; empty when missing.
  std::string query(std::string_view name) const;
  /// Empty when missing.
  std::string header(std::string_view name) const;
};

struct HttpResponse {
  int status = 200;
  HttpHeaders headers;
  std::string body;
  /// Follows the body.
  std::optional<FilePart> part = {};
};

/// Asked before a body of up to this size is read, when nobody knows yet who sends it. Null refuses
/// it; else the result lives as long as the request.
using HttpAdmission =
    std::function<std::shared_ptr<ArrivingBytes::Message>(const HttpRequest& head, size_t size)>;

/// Reads one request; nullopt at the end of the connection or when it is malformed or refused.
/// Understands lengths and chunks.
std::optional<HttpRequest> readHttpRequest(Connection& connection, const HttpAdmission& admit = {});
/// Head and body. Adds Content-Length, unless the headers name a length or a transfer coding.
std::string toBytes(const HttpResponse& response);

/// A small HTTP/1.1 server on loopback, with kept connections. The handler answers on the
/// connection's own thread; it may write to the connection itself (cut-off bodies, slow ones) and
/// return none: then the connection ends.
class HttpServer {
 public:
  using Handler = std::function<std::optional<HttpResponse>(const HttpRequest& request,
                                                            Connection& connection)>;

  explicit HttpServer(Handler handler);

  uint16_t port() const { return server_.port(); }
  /// "http://127.0.0.1:4711" and the path.
  std::string url(const std::string& path) const;

  /// Serves one connection until it ends; for servers that speak more than HTTP on one port.
  static void serve(const Handler& handler, Connection& connection,
                    const HttpAdmission& admit = {});

 private:
  LoopbackServer server_;
};

}  // namespace base
