#include "sdk/webnet/core/proxy/SPDYSession.h"

#include "platform/foundation/text/Url.h"

namespace webnet {
namespace {

using platform::HttpHeaders;

/// A page waits this long at most for a proxy that says nothing.
constexpr double kConnectSeconds = 4;
constexpr int kMostRefusals = 3;

platform::Error errorOf(platform::HttpError code) {
  return {platform::kHttpErrorDomain, code};
}

HttpHeaders headerBlockOf(const platform::HttpRequest& request) {
  const QString url = request.url.section('#', 0, 0);
  const HttpHeaders line{{":method", request.method},
                         {":scheme", "http"},
                         {":authority", url.section('/', 2, 2).section('@', -1).toUtf8()},
                         {":path", '/' + url.section('/', 3).toUtf8()}};
  return line + request.headers;
}

}  // namespace

template <class Step>
auto SPDYSession::later(Step step) {
  return [weak = weak_from_this(), queue = queue_, step](auto... values) {
    queue.async([=] {
      if (const auto self = weak.lock(); self && self->socket_) step(values...);
    });
  };
}

SPDYSession::SPDYSession(SPDYSessionDelegate& delegate, platform::Queue queue)
    : delegate_(delegate),
      queue_(std::move(queue)),
      http_(Http2Connection::Role::client, httpEvents()) {}

// --- The connection ---

void SPDYSession::connect(const QString& server) {
  const platform::Url origin("http://" + server);
  const auto received = later([this](const std::string& bytes) { receive(bytes); });
  socket_ = base::StreamTransport::current()->open(
      origin.host().toStdString(), static_cast<uint16_t>(origin.port().value_or(80)),
      {.connected = later([this] { flush(); }),
       .written = [] {},
       .received = [received](std::string_view bytes) { received(std::string(bytes)); },
       .ended = later([this](int) { close(platform::httpConnectionLost); })});
  queue_.after(kConnectSeconds, later([this] {
                 if (!isEstablished()) close(platform::httpTimedOut);
               }));
}

void SPDYSession::receive(const std::string& bytes) {
  const size_t before = capacity();
  if (!http_.receive(bytes)) return close(platform::httpConnectionLost);
  flush();
  if (!isUsable() && streams_.empty()) return close(platform::httpConnectionLost);
  if (capacity() > before || !isUsable()) delegate_.capacityIncreased();
}

void SPDYSession::flush() {
  if (std::string bytes = http_.takeOutput(); !bytes.empty()) socket_->write(std::move(bytes));
}

void SPDYSession::close(platform::HttpError code) {
  socket_.reset();
  for (const auto& [id, stream] : std::exchange(streams_, {})) stream->delivery->end(errorOf(code));
  delegate_.sessionClosed(*this, errorOf(code));
}

// --- Streams ---

size_t SPDYSession::capacity() const {
  if (!socket_ || !isEstablished() || !isUsable()) return 0;
  return http_.mostStreams() - std::min(http_.mostStreams(), streams_.size());
}

void SPDYSession::openStream(const SPDYStreamPtr& stream) {
  const int id =
      http_.submitRequest(headerBlockOf(stream->request), stream->request.body, stream->priority);
  if (id < 0) return stream->delivery->end(errorOf(platform::httpUnknown));
  streams_[id] = stream;
  stream->delivery->sent(stream->request.body.size(), stream->request.body.size());
  touch(id);
  watchSilence(id);
  flush();
}

void SPDYSession::cancelStream(const SPDYStreamPtr& stream) {
  const auto found =
      std::ranges::find_if(streams_, [&](auto& each) { return each.second == stream; });
  if (found == streams_.end()) return;
  http_.reset(found->first);
  streams_.erase(found);
  flush();
  delegate_.capacityIncreased();
}

void SPDYSession::watchSilence(int id) {
  if (!streams_.contains(id)) return;
  const SPDYStreamPtr stream = streams_[id];
  if (stream->unconsumedBytes > 0) touch(id);  // it waits for its reader, not for the server
  const int64_t leftMs =
      stream->lastEventMs + stream->request.silence.count() - base::clock().monotonicMs();
  if (leftMs > 0) {
    queue_.after(static_cast<double>(leftMs) / 1000, later([this, id] { watchSilence(id); }));
    return;
  }
  stream->delivery->end(errorOf(platform::httpTimedOut));
  cancelStream(stream);
}

/// Notes that the stream is alive; null when it has been cancelled.
SPDYStreamPtr SPDYSession::touch(int id) {
  const auto found = streams_.find(id);
  if (found == streams_.end()) return nullptr;
  found->second->lastEventMs = base::clock().monotonicMs();
  return found->second;
}

Http2Connection::Events SPDYSession::httpEvents() {
  return {.headers = std::bind_front(&SPDYSession::didReceiveHeaders, this),
          .data = std::bind_front(&SPDYSession::didReceiveData, this),
          .ended =
              [this](int id) {
                if (const auto stream = touch(id)) stream->delivery->end({});
              },
          .closed = std::bind_front(&SPDYSession::didClose, this)};
}

void SPDYSession::didReceiveHeaders(int id, const HttpHeaders& headers) {
  const SPDYStreamPtr stream = touch(id);
  const int status = platform::headerValue(headers, ":status").toInt();
  if (!stream || status < 200) return;  // an interim response, or trailers
  stream->hasResponse = true;
  stream->delivery->response({status, headers.mid(1), stream->request.url});
}

void SPDYSession::didReceiveData(int id, const QByteArray& piece) {
  const SPDYStreamPtr stream = touch(id);
  if (!stream) return;
  stream->unconsumedBytes += static_cast<size_t>(piece.size());
  stream->delivery->data(piece);
  stream->delivery->whenTaken(later([this, id] {
    if (const auto taken = touch(id)) http_.consume(id, std::exchange(taken->unconsumedBytes, 0));
    flush();
  }));
}

void SPDYSession::didClose(int id, Http2Connection::Closing how) {
  const SPDYStreamPtr stream = touch(id);
  if (!stream) return;
  streams_.erase(id);
  const bool isRefused = how == Http2Connection::Closing::refused && !stream->hasResponse;
  if (isRefused && ++stream->refusals < kMostRefusals) return delegate_.refusedStream(stream);
  // A complete response has ended already, and the first end counts.
  stream->delivery->end(errorOf(platform::httpConnectionLost));
}

}  // namespace webnet
