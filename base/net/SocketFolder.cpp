#include "base/net/SocketFolder.h"

#include <netinet/in.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <memory>
#include <mutex>
#include <system_error>

#include "base/Process.h"

namespace base {
namespace {

struct InUse {
  std::mutex mutex;
  std::shared_ptr<const SocketFolder> folder;
};

/// IPv6 sockets have two names for it.
bool isLoopback(const sockaddr& address) {
  if (address.sa_family == AF_INET) {
    const auto& to = reinterpret_cast<const sockaddr_in&>(address);
    return ntohl(to.sin_addr.s_addr) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET;
  }
  if (address.sa_family != AF_INET6) return false;
  const in6_addr& to = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
  return IN6_IS_ADDR_LOOPBACK(&to) ||
         (IN6_IS_ADDR_V4MAPPED(&to) && to.s6_addr[12] == IN_LOOPBACKNET);
}

int listenAt(const sockaddr_un& address) {
  const int descriptor = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const auto* const raw = reinterpret_cast<const sockaddr*>(&address);
  if (::bind(descriptor, raw, sizeof address) == 0 && ::listen(descriptor, SOMAXCONN) == 0) {
    return descriptor;
  }
  const int error = errno;
  ::close(descriptor);
  throw std::system_error(error, std::generic_category(), "cannot listen in the cloud's folder");
}

}  // namespace

SocketFolder::SocketFolder(const std::filesystem::path& path)
    : folder_(File::open(path, FileMode::read)) {}

sockaddr_un SocketFolder::at(uint16_t port) const {
  sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
  std::snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%d",
                folder_ ? folder_->descriptor() : -1, port);
  return address;
}

void SocketFolder::use(const std::filesystem::path& path) {
  const auto& inUse = shared<InUse>();
  const std::lock_guard lock(inUse->mutex);
  // It stays open for those that are about to connect there.
  if (inUse->folder && inUse->folder->isAt(path)) return;
  inUse->folder = path.empty() ? nullptr : std::make_shared<const SocketFolder>(path);
}

bool SocketFolder::isAt(const std::filesystem::path& path) const {
  std::error_code missing;
  return folder_ && std::filesystem::equivalent(
                        "/proc/self/fd/" + std::to_string(folder_->descriptor()), path, missing);
}

std::optional<sockaddr_un> SocketFolder::insteadOf(const sockaddr& address) {
  if (!isLoopback(address)) return std::nullopt;
  // It lies at the same place in both kinds of address.
  const uint16_t port = ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port);
  const auto& inUse = shared<InUse>();
  const std::lock_guard lock(inUse->mutex);
  return inUse->folder ? std::optional(inUse->folder->at(port)) : std::nullopt;
}

std::optional<SocketFolder::Opened> SocketFolder::openInsteadOf(const sockaddr& address) {
  const auto instead = insteadOf(address);
  if (!instead) return std::nullopt;
  const int descriptor = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  if (descriptor < 0) return Opened{.error = errno};
  const auto* const raw = reinterpret_cast<const sockaddr*>(&*instead);
  if (::connect(descriptor, raw, sizeof *instead) == 0) return Opened{.descriptor = descriptor};
  ::close(descriptor);
  return Opened{.error = ECONNREFUSED};  // also when its socket is gone
}

PrivateSocket::PrivateSocket(const std::filesystem::path& folder, uint16_t port)
    : folder_(folder), address_(folder_.at(port)), descriptor_(listenAt(address_)) {}

PrivateSocket::~PrivateSocket() {
  ::unlink(address_.sun_path);
  ::close(descriptor_);
}

}  // namespace base
