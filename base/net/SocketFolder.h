#pragma once

#include <sys/socket.h>
#include <sys/un.h>

#include <cstdint>
#include <filesystem>
#include <optional>

#include "base/Files.h"

namespace base {

/// Once a server has ended, any program of this computer can take its loopback port, and would get
/// what clients go on sending there. So a server can listen in a folder as well, on a socket that
/// is named after its port: only its own user may enter. Clients that know the folder connect there
/// and nowhere else on loopback. Any thread.
class SocketFolder {
 public:
  explicit SocketFolder(const std::filesystem::path& path);

  /// Short enough for the system, however long the folder's path is. Valid as long as this object.
  sockaddr_un at(uint16_t port) const;
  /// False when another folder, or none, has the path by now.
  bool isAt(const std::filesystem::path& path) const;

  /// For all connections that this program opens from now on; an empty path ends that.
  static void use(const std::filesystem::path& path);
  /// Where to connect instead of this address; nullopt when just there.
  static std::optional<sockaddr_un> insteadOf(const sockaddr& address);

  struct Opened {
    int descriptor = -1;  // does not block
    int error = 0;
  };
  /// Does so, for TCP connections. That takes no time.
  static std::optional<Opened> openInsteadOf(const sockaddr& address);

 private:
  const std::optional<File> folder_;  // without it, everybody is refused
};

/// The server's side of it: one socket in such a folder, which it makes. Whoever listens there
/// holds the port, too, so a socket that is there already has been left by a killed one. Any
/// thread.
class PrivateSocket {
 public:
  /// Throws std::system_error, also where a link or somebody else's folder has the path.
  PrivateSocket(const std::filesystem::path& folder, uint16_t port);
  ~PrivateSocket();
  PrivateSocket(const PrivateSocket&) = delete;
  PrivateSocket& operator=(const PrivateSocket&) = delete;

  /// Now and then accept() ends there with EAGAIN: time to restore() it.
  int descriptor() const { return descriptor_; }
  /// Makes it again when a cleaning program has deleted it.
  void restore();

 private:
  /// The new socket, in the folder that has the path now.
  int listen();

  const std::filesystem::path path_;
  const uint16_t port_;
  std::optional<SocketFolder> folder_;
  int descriptor_;
  bool hasFailed_ = false;  // to restore it, which has been told
};

}  // namespace base
