#include "service/webnet/AccelerationProxy.h"

#include <future>
#include <list>
#include <mutex>

#include "sdk/webnet/wire/Http2Connection.h"

namespace service {
namespace {

using webnet::Http2Connection;

/// Phones send larger ones directly.
constexpr size_t kMostBodyBytes = 64 << 10;

/// One phone's connection. Its thread reads; each response is written by the thread that made it.
class ProxyConnection {
 public:
  using Answer = std::function<base::HttpResponse(const base::HttpRequest&)>;
  ProxyConnection(base::Connection& peer, const Answer& answer) : peer_(peer), answer_(answer) {}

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
    auto request = requests_.extract(stream);
    if (!request) return;
    handlers_.remove_if([](const std::future<void>& each) {
      return each.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    handlers_.push_back(std::async(std::launch::async, &ProxyConnection::respond, this, stream,
                                   std::move(request.mapped())));
  }

  /// By value: what the future keeps would live until the next request.
  void respond(int stream, base::HttpRequest request) {
    base::HttpResponse response = answer_(request);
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
  const Answer& answer_;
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

base::LoopbackServer::Handler accelerationProxy(ProxyConnection::Answer answer) {
  return [answer = std::move(answer)](base::Connection& peer) {
    ProxyConnection(peer, answer).serve();
  };
}

}  // namespace service
