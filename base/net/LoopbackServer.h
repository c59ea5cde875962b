#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <thread>

#include "base/Files.h"
#include "base/net/SocketFolder.h"

namespace base {

struct FilePart {
  std::shared_ptr<const File> file;
  int64_t from = 0;
  int64_t size = 0;
};

/// A connected socket with blocking calls, for servers on this machine and for tests. Closes
/// itself.
class Connection {
 public:
  explicit Connection(int descriptor);
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  /// Null when refused.
  static std::unique_ptr<Connection> open(const std::string& address, uint16_t port);

  /// What has arrived, at least one byte; empty at the end, on an error or after the time-out.
  std::string readSome(size_t most = 65'536);
  /// Exactly the size, or nullopt. An untrusted sender is given up when `mayHold`, which is asked
  /// again and again for the memory that is needed by now, says no.
  using MayHold = std::function<bool(size_t count)>;
  std::optional<std::string> read(size_t size, const MayHold& mayHold = {});
  /// Up to and with the mark; nullopt when it does not come within the cap.
  std::optional<std::string> readUntil(std::string_view mark, size_t cap = 65'536);
  bool write(std::string_view bytes);
  /// The part comes straight from the disk. The peer wakes once for both.
  bool write(std::string_view head, const FilePart& part);

  /// Looks at what has arrived, without taking it.
  std::string peek(size_t size);
  void setReadTimeout(int milliseconds);
  /// A write ends with an error when the peer reads nothing for so long.
  void setWriteTimeout(int milliseconds);
  /// When bytes last came or went, by the monotonic clock.
  int64_t lastUseUs() const { return lastUseUs_; }
  /// Any thread: ends blocked reads and writes of the others. Counts as its last use.
  void shutdown();
  /// Breaks the connection off with a reset instead of an orderly end.
  void reset();
  int descriptor() const { return descriptor_; }

 private:
  /// As the system's call, but for interruptions.
  size_t receive(char* to, size_t most);
  bool send(std::string_view bytes, int flags);

  int descriptor_;
  std::string buffered_;
  std::atomic<int64_t> lastUseUs_;
};

/// Keeps a loopback port for a server that is still to listen there, or will do so again: the
/// system gives it to nobody. Until somebody listens, connections are refused.
class HeldPort {
 public:
  /// Port 0 takes a free one. Throws std::system_error when a server listens there.
  explicit HeldPort(uint16_t port = 0, const std::string& address = "127.0.0.1");
  HeldPort(HeldPort&& other) noexcept;
  ~HeldPort();

  /// Connections wait from now on, for the server that is given this. Throws std::system_error when
  /// another was faster.
  void listen();

  uint16_t port() const { return port_; }
  int descriptor() const { return descriptor_; }

 private:
  [[noreturn]] void refuse(int error) const;

  uint16_t port_;
  int descriptor_;
};

/// Hands every connection to the handler, on a thread of its own. When there are hundreds, a new
/// one takes the place of one that has been silent for long: nobody can keep others out.
class LoopbackServer {
 public:
  using Handler = std::function<void(Connection&)>;

  static constexpr size_t kMostPeers = 256;
  /// Throws std::system_error when another server took the port meanwhile.
  explicit LoopbackServer(Handler handler, HeldPort port = HeldPort(),
                          size_t mostPeers = kMostPeers);
  /// Only for those who come through the SocketFolder, to the socket that is named after the port.
  LoopbackServer(Handler handler, const std::filesystem::path& folder, uint16_t port);
  /// Ends the connections that still stand and waits for their handlers.
  ~LoopbackServer();

  /// Of a server that has a port of its own.
  uint16_t port() const { return port_->port(); }

  /// Whether the client has hung up, or was made to, that this thread serves. Work that waits for
  /// others has to ask, or its connection cannot give way to a new one.
  static bool isClientGone();

 private:
  struct Peers;
  int listener() const { return port_ ? port_->descriptor() : socket_->descriptor(); }
  void accept();
  /// Call with the peers' lock held.
  void serveOnNewThread(std::unique_ptr<Connection> connection);

  const Handler handler_;
  std::optional<HeldPort> port_;
  std::optional<PrivateSocket> socket_;
  const size_t mostPeers_ = kMostPeers;
  const std::shared_ptr<Peers> peers_;
  std::thread thread_;
};

}  // namespace base
