#pragma once

#include <map>

#include "platform/net/HttpClient.h"

struct nghttp2_session;

namespace webnet {

/// Either end of one cleartext HTTP/2 connection, without its socket: bytes go in, events and bytes
/// come out. For one thread at a time; events are called from inside receive() and takeOutput().
class Http2Connection {
 public:
  enum class Role { client, server };
  enum class Closing { complete, refused, broken };

  struct Events {
    /// A whole header block; pseudo-headers such as ":status" stand among the others.
    std::function<void(int stream, const platform::HttpHeaders&)> headers;
    /// The peer sends no more than one window beyond what has been given to consume().
    std::function<void(int stream, const QByteArray&)> data;
    /// The peer's message is complete.
    std::function<void(int stream)> ended;
    std::function<void(int stream, Closing)> closed;
  };

  Http2Connection(Role role, Events events);
  ~Http2Connection();
  Http2Connection(const Http2Connection&) = delete;
  Http2Connection& operator=(const Http2Connection&) = delete;

  /// False when the peer does not speak the protocol.
  bool receive(std::string_view bytes);
  std::string takeOutput();

  /// The peer's settings have arrived.
  bool isEstablished() const { return isEstablished_; }
  /// False once the peer has said that it goes away.
  bool acceptsRequests() const;
  size_t mostStreams() const;

  /// The new stream, or a negative number. Priority 0 is the highest.
  int submitRequest(const platform::HttpHeaders& headers, const QByteArray& body, int priority);
  void submitResponse(int stream, const platform::HttpHeaders& headers, const QByteArray& body);
  void consume(int stream, size_t bytes);
  void reset(int stream);

 private:
  struct Callbacks;
  struct Body {
    QByteArray bytes;
    qsizetype sent = 0;
  };

  const Events events_;
  nghttp2_session* session_ = nullptr;
  platform::HttpHeaders block_;  // that is being received
  size_t blockBytes_ = 0;
  std::map<int, Body> bodies_;
  bool isEstablished_ = false;
};

}  // namespace webnet
