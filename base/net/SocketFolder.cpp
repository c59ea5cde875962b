#include "base/net/SocketFolder.h"

#include <netinet/in.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <mutex>
#include <system_error>
#include <utility>

#include "base/Log.h"
#include "base/Process.h"

namespace base {
namespace {

constexpr timeval kBetweenLooks{.tv_sec = 5, .tv_usec = 0};

struct InUse {
  std::mutex mutex;
  std::filesystem::path path;
  std::optional<SocketFolder> folder;  // stays open for those that are about to connect there
};

/// Whoever names no address at all gets to this machine, too.
bool isLoopback(const sockaddr& address) {
  const auto isHere = [](in_addr_t to) {
    return to == INADDR_ANY || ntohl(to) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET;
  };
  if (address.sa_family == AF_INET) {
    return isHere(reinterpret_cast<const sockaddr_in&>(address).sin_addr.s_addr);
  }
  if (address.sa_family != AF_INET6) return false;
  const in6_addr& to = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
  return IN6_IS_ADDR_LOOPBACK(&to) || IN6_IS_ADDR_UNSPECIFIED(&to) ||
         (IN6_IS_ADDR_V4MAPPED(&to) && isHere(to.s6_addr32[3]));
}

/// Makes a folder that only this user may enter. Some disks keep no permissions.
void makePrivate(const std::filesystem::path& folder) {
  dropLink(folder);
  std::filesystem::create_directory(folder);
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  struct stat made {};
  const bool isPrivate = ::lstat(folder.c_str(), &made) == 0 && made.st_uid == ::geteuid() &&
                         made.st_mode == (S_IFDIR | S_IRWXU);
  if (!isPrivate) {
    throw std::system_error(EPERM, std::generic_category(), "others may enter " + folder.string());
  }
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
  inUse->path = path;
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
  if (inUse->path.empty()) return std::nullopt;
  if (!inUse->folder || !inUse->folder->isAt(inUse->path)) inUse->folder.emplace(inUse->path);
  return inUse->folder->at(port);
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
    : path_(folder), port_(port), descriptor_(listen()) {}

PrivateSocket::~PrivateSocket() {
  ::unlink(folder_->at(port_).sun_path);
  ::close(descriptor_);
}

int PrivateSocket::listen() {
  makePrivate(path_);
  folder_.emplace(path_);
  const sockaddr_un address = folder_->at(port_);
  if (std::filesystem::is_socket(address.sun_path)) ::unlink(address.sun_path);
  const int descriptor = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  setsockopt(descriptor, SOL_SOCKET, SO_RCVTIMEO, &kBetweenLooks, sizeof kBetweenLooks);
  const auto* const raw = reinterpret_cast<const sockaddr*>(&address);
  if (::bind(descriptor, raw, sizeof address) == 0 && ::listen(descriptor, SOMAXCONN) == 0) {
    return descriptor;
  }
  const int error = errno;
  ::close(descriptor);
  throw std::system_error(error, std::generic_category(), "no socket in " + path_.string());
}

void PrivateSocket::restore() {
  std::error_code missing;
  if (folder_->isAt(path_) && std::filesystem::exists(folder_->at(port_).sun_path, missing)) return;
  try {
    ::close(std::exchange(descriptor_, listen()));
    logWarning("server", "a deleted socket is there again in " + path_.string());
    hasFailed_ = false;
  } catch (const std::system_error& error) {
    if (!std::exchange(hasFailed_, true)) logError("server", error.what());
  }
}

}  // namespace base
