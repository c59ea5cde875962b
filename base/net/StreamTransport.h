#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace base {

/// The events of one outgoing connection. They arrive one at a time on the transport's thread,
/// never from inside a call to the transport.
struct StreamEvents {
  std::function<void()> connected;
  /// Once for each write, when all its bytes have left.
  std::function<void()> written;
  std::function<void(std::string_view bytes)> received;
  /// The last event: the phone's error number, or 0 when the peer closed in good order.
  std::function<void(int error)> ended;
};

/// An outgoing TCP connection. Destruction closes it; an event under way may still arrive. No call
/// blocks. Any thread.
class Stream {
 public:
  virtual ~Stream() = default;
  /// Only after `connected`.
  virtual void write(std::string bytes) = 0;
};

/// Opens TCP connections: over this machine's sockets, or inside a simulation. Time-outs are the
/// caller's business. Any thread.
class StreamTransport {
 public:
  virtual ~StreamTransport() = default;
  virtual std::unique_ptr<Stream> open(std::string host, uint16_t port, StreamEvents events) = 0;

  /// That of the running program; this machine's sockets unless use() named another.
  static std::shared_ptr<StreamTransport> current();
  static void use(std::shared_ptr<StreamTransport> transport);
};

}  // namespace base
