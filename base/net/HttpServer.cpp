#include "base/net/HttpServer.h"

#include <charconv>

namespace base {
namespace {

constexpr size_t kLongestHead = 64 << 10;
constexpr size_t kMostHeaders = 100;
constexpr size_t kLargestBody = 128 << 20;
constexpr size_t kMostInChunks = 4 << 20;

std::optional<std::string> readChunks(Connection& connection, size_t cap,
                                      const Connection::MayHold& mayHold) {
  std::string body;
  for (;;) {
    const auto line = connection.readUntil("\r\n", 128);
    if (!line) return std::nullopt;
    size_t size = 0;
    const auto number = std::from_chars(line->data(), line->data() + line->size(), size, 16);
    if (number.ec != std::errc()) return std::nullopt;
    if (size > cap - body.size()) return std::nullopt;
    const auto chunk = connection.read(
        size + 2, [&](size_t count) { return !mayHold || mayHold(body.size() + count); });
    if (!chunk) return std::nullopt;
    if (size == 0) return body;
    body.append(*chunk, 0, size);
  }
}

std::optional<std::string> readBody(HttpRequest& request, Connection& connection,
                                    const HttpAdmission& admit) {
  const bool isInChunks = equalIgnoringCase(request.header("Transfer-Encoding"), "chunked");
  const std::string length = request.header("Content-Length");
  if (!isInChunks && length.empty()) return std::string();
  const size_t size = isInChunks ? kMostInChunks : toNumber<size_t>(length).value_or(SIZE_MAX);
  if (size > kLargestBody) return std::nullopt;
  if (admit && !(request.admission = admit(request, size))) return std::nullopt;
  if (equalIgnoringCase(request.header("Expect"), "100-continue")) {
    connection.write("HTTP/1.1 100 Continue\r\n\r\n");
  }
  Connection::MayHold mayHold;
  if (request.admission) {
    mayHold = std::bind_front(&ArrivingBytes::Message::mayHold, request.admission);
  }
  return isInChunks ? readChunks(connection, size, mayHold) : connection.read(size, mayHold);
}

}  // namespace

std::string HttpRequest::query(std::string_view name) const {
  const size_t mark = target.find('?');
  if (mark == std::string::npos) return {};
  for (const std::string_view part : split(std::string_view(target).substr(mark + 1), '&')) {
    const size_t equals = part.find('=');
    if (part.substr(0, equals) != name) continue;
    if (equals == std::string_view::npos) return {};
    return percentDecode(part.substr(equals + 1)).value_or("");
  }
  return {};
}

std::string HttpRequest::header(std::string_view name) const {
  const auto found = headers.find(name);
  return found == headers.end() ? std::string() : found->second;
}

std::optional<HttpRequest> readHttpRequest(Connection& connection, const HttpAdmission& admit) {
  const auto head = connection.readUntil("\r\n\r\n", kLongestHead);
  if (!head) return std::nullopt;
  HttpRequest request;
  bool first = true;
  for (const std::string_view raw : split(*head, '\n')) {
    const std::string_view line = trim(raw);
    if (first) {
      const auto parts = split(line, ' ');
      if (parts.size() != 3) return std::nullopt;
      request.method = parts[0];
      request.target = parts[1];
      first = false;
    } else if (const size_t colon = line.find(':'); colon != std::string_view::npos) {
      if (request.headers.size() == kMostHeaders) return std::nullopt;
      request.headers.emplace(line.substr(0, colon), trim(line.substr(colon + 1)));
    }
  }
  auto body = readBody(request, connection, admit);
  if (!body) return std::nullopt;
  request.body = std::move(*body);
  return request;
}

std::string toBytes(const HttpResponse& response) {
  std::string bytes = "HTTP/1.1 " + std::to_string(response.status) + " Status\r\n";
  for (const auto& [name, value] : response.headers) bytes += name + ": " + value + "\r\n";
  if (!response.headers.contains("Content-Length") &&
      !response.headers.contains("Transfer-Encoding")) {
    bytes += "Content-Length: " + std::to_string(response.body.size()) + "\r\n";
  }
  return bytes + "\r\n" + response.body;
}

HttpServer::HttpServer(Handler handler)
    : server_([handler = std::move(handler)](Connection& peer) { serve(handler, peer); }) {}

std::string HttpServer::url(const std::string& path) const {
  return "http://127.0.0.1:" + std::to_string(server_.port()) + path;
}

void HttpServer::serve(const Handler& handler, Connection& connection, const HttpAdmission& admit) {
  while (const auto request = readHttpRequest(connection, admit)) {
    auto response = handler(*request, connection);
    if (!response) return;
    std::string bytes = toBytes(*response);
    if (request->method == "HEAD") {
      bytes.resize(bytes.size() - response->body.size());
      response->part.reset();
    }
    const bool isSent =
        response->part ? connection.write(bytes, *response->part) : connection.write(bytes);
    if (!isSent) return;
    if (equalIgnoringCase(request->header("Connection"), "close")) return;
  }
}

}  // namespace base
