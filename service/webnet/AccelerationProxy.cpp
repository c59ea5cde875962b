#include "service/webnet/AccelerationProxy.h"

#include <future>
#include <list>
#include <mutex>

#include "sdk/webnet/wire/Http2Connection.h"

namespace service {
namespace {

using webnet::Http2Connection;

constexpr size_t kMostBodyBytes = 16 << 20;
/// Streams that the phone has cancelled still occupy their handlers.
constexpr size_t kMostHandlers = 128;

/// One phone's connection. Its thread reads; each response is written by the thread that made it.
class ProxyConnection {
 public:
  ProxyConnection(base::Connection& peer, const AccelerationProxy::Handler& handler)
      : peer_(peer), handler_(handler) {}

  void serve() {
    for (std::string bytes; !(bytes = peer_.readSome()).empty();) {
      const std::lock_guard lock(mutex_);
      if (!http_.receive(bytes) || !peer_.write(http_.takeOutput())) break;
    }
    peer_.shutdown();
  }

 private:
  void takeHeaders(int stream, const platform::HttpHeaders& headers) {
    base::HttpRequest& request = requests_[stream];
    for (const auto& [name, value] : headers) {
      if (name == ":method") request.method = value.toStdString();
      if (name == ":path") request.target = value.toStdString();
      if (name == ":authority") request.headers.emplace("Host", value.toStdString());
      if (!name.startsWith(':')) request.headers.emplace(name.toStdString(), value.toStdString());
    }
  }

  void takeData(int stream, const QByteArray& piece) {
    if (!requests_.contains(stream)) return;
    http_.consume(stream, static_cast<size_t>(piece.size()));
    if (requests_[stream].body.append(piece.toStdString()).size() <= kMostBodyBytes) return;
    requests_.erase(stream);
    http_.reset(stream);
  }

  void startHandler(int stream) {
    const auto request = requests_.extract(stream);
    handlers_.remove_if([](const std::future<void>& each) {
      return each.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    if (!request || handlers_.size() >= kMostHandlers) return http_.reset(stream);
    handlers_.push_back(
        std::async(std::launch::async, &ProxyConnection::respond, this, stream, request.mapped()));
  }

  void respond(int stream, const base::HttpRequest& request) {
    base::HttpResponse response = handler_(request);
    if (!response.headers.contains("Content-Length")) {
      response.headers.emplace("Content-Length", std::to_string(response.body.size()));
    }
    platform::HttpHeaders headers{{":status", QByteArray::number(response.status)}};
    for (const auto& [name, value] : response.headers)
      headers.emplace_back(name.c_str(), value.c_str());
    if (request.method == "HEAD") response.body.clear();
    const std::lock_guard lock(mutex_);
    http_.submitResponse(stream, headers, QByteArray::fromStdString(response.body));
    peer_.write(http_.takeOutput());
  }

  base::Connection& peer_;
  const AccelerationProxy::Handler& handler_;
  std::mutex mutex_;
  std::map<int, base::HttpRequest> requests_;
  Http2Connection http_{
      Http2Connection::Role::server,
      {.headers = std::bind_front(&ProxyConnection::takeHeaders, this),
       .data = std::bind_front(&ProxyConnection::takeData, this),
       .ended = std::bind_front(&ProxyConnection::startHandler, this),
       .closed = [this](int stream, Http2Connection::Closing) { requests_.erase(stream); }}};
  std::list<std::future<void>> handlers_;  // last: its destruction waits for them
};

}  // namespace

AccelerationProxy::AccelerationProxy(Handler handler, uint16_t port)
    : server_([handler](base::Connection& peer) { ProxyConnection(peer, handler).serve(); }, port) {
}

}  // namespace service
