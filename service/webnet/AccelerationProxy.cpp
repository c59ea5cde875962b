#include "service/webnet/AccelerationProxy.h"

#include <future>
#include <list>
#include <mutex>

#include "sdk/webnet/wire/Http2Connection.h"

namespace service {
namespace {

using webnet::Http2Connection;

constexpr size_t kMostBodyBytes = 16 << 20;
/// Of all phones together. A stream that finds no room is reset, and the phone loads directly.
constexpr size_t kMostHeld = 128 << 20;
constexpr size_t kAlwaysHeld = 4 << 10;
/// Streams that the phone has cancelled still occupy their handlers.
constexpr size_t kMostHandlers = 128;

/// One phone's connection. Its thread reads; each response is written by the thread that made it.
class ProxyConnection {
 public:
  ProxyConnection(base::Connection& peer, const AccelerationProxy::Handler& handler,
                  const base::ArrivingBytes& memory)
      : peer_(peer), handler_(handler), memory_(memory) {}

  void serve() {
    for (std::string bytes; !(bytes = peer_.readSome()).empty();) {
      const std::lock_guard lock(mutex_);
      if (!http_.receive(bytes) || !peer_.write(http_.takeOutput())) break;
    }
    peer_.shutdown();
  }

 private:
  void takeHeaders(int stream, const platform::HttpHeaders& headers) {
    qsizetype size = 0;
    for (const auto& [name, value] : headers) size += name.size() + value.size();
    if (!hold(stream, size)) return;
    base::HttpRequest& request = requests_[stream];
    request.admission = held_[stream].admission;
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
    if (!hold(stream, piece.size())) return;
    if (requests_[stream].body.append(piece.toStdString()).size() <= kMostBodyBytes) return;
    requests_.erase(stream);
    http_.reset(stream);
  }

  void startHandler(int stream) {
    auto request = requests_.extract(stream);
    handlers_.remove_if([](const std::future<void>& each) {
      return each.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    if (!request || handlers_.size() >= kMostHandlers) return http_.reset(stream);
    handlers_.push_back(std::async(std::launch::async, &ProxyConnection::respond, this, stream,
                                   std::move(request.mapped())));
  }

  /// By value: what the future keeps would live until the next request.
  void respond(int stream, base::HttpRequest request) {
    base::HttpResponse response = handler_(request);
    if (!response.headers.contains("Content-Length")) {
      response.headers.emplace("Content-Length", std::to_string(response.body.size()));
    }
    platform::HttpHeaders headers{{":status", QByteArray::number(response.status)}};
    for (const auto& [name, value] : response.headers)
      headers.emplace_back(name.c_str(), value.c_str());
    if (request.method == "HEAD") response.body.clear();
    const std::lock_guard lock(mutex_);
    if (held_.contains(stream) && hold(stream, std::ssize(response.body))) {
      http_.submitResponse(stream, headers, QByteArray::fromStdString(response.body));
    }
    peer_.write(http_.takeOutput());
  }

  /// False when there is no room for so much more, and the stream ends.
  bool hold(int stream, qsizetype more) {
    Held& held = held_[stream];
    if (!held.admission) held.admission = memory_.begin();
    held.size += static_cast<size_t>(more);
    if (held.admission->mayHold(held.size)) return true;
    requests_.erase(stream);
    http_.reset(stream);
    return false;
  }

  /// What a stream takes, from its first header until its response has gone out.
  struct Held {
    std::shared_ptr<base::ArrivingBytes::Message> admission;
    size_t size = 0;
  };

  base::Connection& peer_;
  const AccelerationProxy::Handler& handler_;
  const base::ArrivingBytes& memory_;
  std::mutex mutex_;
  std::map<int, Held> held_;
  std::map<int, base::HttpRequest> requests_;
  Http2Connection http_{Http2Connection::Role::server,
                        {.headers = std::bind_front(&ProxyConnection::takeHeaders, this),
                         .data = std::bind_front(&ProxyConnection::takeData, this),
                         .ended = std::bind_front(&ProxyConnection::startHandler, this),
                         .closed = [this](int stream, Http2Connection::Closing) {
                           requests_.erase(stream);
                           held_.erase(stream);
                         }}};
  std::list<std::future<void>> handlers_;  // last: its destruction waits for them
};

}  // namespace

AccelerationProxy::AccelerationProxy(Handler handler, uint16_t port)
    : server_([handler, memory = base::ArrivingBytes(kMostHeld, kAlwaysHeld)](
                  base::Connection& peer) { ProxyConnection(peer, handler, memory).serve(); },
              port) {}

}  // namespace service
