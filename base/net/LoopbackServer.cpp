#include "base/net/LoopbackServer.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <signal.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <mutex>
#include <set>
#include <system_error>
#include <utility>

#include "base/Clock.h"
#include "base/Log.h"

namespace base {
namespace {

constexpr size_t kFirstPiece = 64 << 10;
constexpr size_t kReadAhead = 4 << 10;
/// A peer that reads is seen to do so, also within a large file.
constexpr size_t kMostAtOnce = 1 << 20;
/// For a connection that has to make room.
constexpr Millis kTimeToLeave{100};

/// By this thread.
thread_local const Connection* served = nullptr;

sockaddr_in endpoint(const std::string& address, uint16_t port) {
  sockaddr_in result{};
  result.sin_family = AF_INET;
  result.sin_port = htons(port);
  inet_pton(AF_INET, address.c_str(), &result.sin_addr);
  return result;
}

void sendAtOnce(int descriptor) {
  const int on = 1;
  setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

void setTimeout(int descriptor, int option, int milliseconds) {
  const timeval limit{milliseconds / 1000, milliseconds % 1000 * 1000};
  setsockopt(descriptor, SOL_SOCKET, option, &limit, sizeof limit);
}

/// It ends the program when a peer goes while a file is sent, and no flag prevents it there.
void refuseSignalOfBrokenPipes() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

}  // namespace

Connection::Connection(int descriptor)
    : descriptor_(descriptor), lastUseUs_(clock().monotonicUs()) {}

Connection::~Connection() {
  ::close(descriptor_);
}

std::unique_ptr<Connection> Connection::open(const std::string& address, uint16_t port) {
  const sockaddr_in to = endpoint(address, port);
  const auto* const raw = reinterpret_cast<const sockaddr*>(&to);
  if (const auto opened = SocketFolder::openInsteadOf(*raw)) {
    if (opened->error != 0) return nullptr;
    ::fcntl(opened->descriptor, F_SETFL, 0);  // may block
    return std::make_unique<Connection>(opened->descriptor);
  }
  auto connection = std::make_unique<Connection>(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  if (::connect(connection->descriptor_, raw, sizeof to) != 0) return nullptr;
  sendAtOnce(connection->descriptor_);
  return connection;
}

std::string Connection::readSome(size_t most) {
  if (!buffered_.empty()) {
    std::string bytes = buffered_.substr(0, most);
    buffered_.erase(0, bytes.size());
    return bytes;
  }
  std::string bytes(most, '\0');
  bytes.resize(receive(bytes.data(), bytes.size()));
  return bytes;
}

size_t Connection::receive(char* to, size_t most) {
  ssize_t count = 0;
  do {
    count = ::recv(descriptor_, to, most, 0);
  } while (count < 0 && errno == EINTR);
  lastUseUs_ = clock().monotonicUs();
  return count > 0 ? static_cast<size_t>(count) : 0;
}

std::optional<std::string> Connection::read(size_t size, const MayHold& mayHold) {
  std::string bytes = buffered_.substr(0, size);
  buffered_.erase(0, bytes.size());
  size_t have = bytes.size();
  while (have < size) {
    // The size is untrusted: grow the buffer as data arrives.
    const size_t needed = have < bytes.size() ? bytes.size() : std::max(4 * have, kFirstPiece);
    if (mayHold && !mayHold(std::min(size, needed))) return std::nullopt;
    bytes.resize(std::min(size, needed));
    const size_t count = receive(bytes.data() + have, bytes.size() - have);
    if (count == 0) return std::nullopt;
    have += count;
  }
  return bytes;
}

std::optional<std::string> Connection::readUntil(std::string_view mark, size_t cap) {
  std::string bytes;
  while (bytes.size() < cap) {
    const std::string more = readSome();
    if (more.empty()) return std::nullopt;
    const size_t from = bytes.size() < mark.size() ? 0 : bytes.size() - mark.size();
    bytes += more;
    const size_t found = bytes.find(mark, from);
    if (found == std::string::npos) continue;
    buffered_ = bytes.substr(found + mark.size()) + buffered_;
    bytes.resize(found + mark.size());
    return bytes;
  }
  return std::nullopt;
}

bool Connection::write(std::string_view bytes) {
  return send(bytes, MSG_NOSIGNAL);
}

bool Connection::send(std::string_view bytes, int flags) {
  while (!bytes.empty()) {
    const ssize_t count =
        ::send(descriptor_, bytes.data(), std::min(bytes.size(), kMostAtOnce), flags);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    lastUseUs_ = clock().monotonicUs();
    bytes.remove_prefix(static_cast<size_t>(count));
  }
  return true;
}

bool Connection::write(std::string_view head, const FilePart& part) {
  if (!send(head, MSG_NOSIGNAL | (part.size > 0 ? MSG_MORE : 0))) return false;
  off_t at = part.from;
  const off_t end = at + part.size;
  while (at < end) {
    const size_t size = std::min(static_cast<size_t>(end - at), kMostAtOnce);
    const ssize_t count = ::sendfile(descriptor_, part.file->descriptor(), &at, size);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    lastUseUs_ = clock().monotonicUs();
  }
  return true;
}

std::string Connection::peek(size_t size) {
  while (buffered_.size() < size) {
    std::string more(std::max(size, kReadAhead), '\0');
    const size_t count = receive(more.data(), more.size());
    if (count == 0) break;
    buffered_.append(more, 0, count);
  }
  return buffered_.substr(0, size);
}

void Connection::setReadTimeout(int milliseconds) {
  setTimeout(descriptor_, SO_RCVTIMEO, milliseconds);
}

void Connection::setWriteTimeout(int milliseconds) {
  setTimeout(descriptor_, SO_SNDTIMEO, milliseconds);
}

void Connection::shutdown() {
  lastUseUs_ = clock().monotonicUs();
  ::shutdown(descriptor_, SHUT_RDWR);
}

void Connection::reset() {
  const linger none{1, 0};
  setsockopt(descriptor_, SOL_SOCKET, SO_LINGER, &none, sizeof none);
  // The destructor's close now sends the reset.
}

HeldPort::HeldPort(uint16_t port, const std::string& address)
    : port_(port), descriptor_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  const int on = 1;
  setsockopt(descriptor_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in at = endpoint(address, port);
  socklen_t size = sizeof at;
  auto* const raw = reinterpret_cast<sockaddr*>(&at);
  if (::bind(descriptor_, raw, size) != 0) {
    const int error = errno;
    ::close(descriptor_);
    refuse(error);
  }
  ::getsockname(descriptor_, raw, &size);
  port_ = ntohs(at.sin_port);
}

HeldPort::HeldPort(HeldPort&& other) noexcept
    : port_(other.port_), descriptor_(std::exchange(other.descriptor_, -1)) {}

HeldPort::~HeldPort() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

void HeldPort::listen() {
  if (::listen(descriptor_, SOMAXCONN) != 0) refuse(errno);
}

void HeldPort::refuse(int error) const {
  throw std::system_error(error, std::generic_category(),
                          "cannot listen on port " + std::to_string(port_));
}

struct LoopbackServer::Peers {
  std::mutex mutex;
  std::condition_variable changed;
  std::set<Connection*> open;
  bool ending = false;
};

LoopbackServer::LoopbackServer(Handler handler, HeldPort port, size_t mostPeers)
    : handler_(std::move(handler)),
      port_(std::move(port)),
      mostPeers_(mostPeers),
      peers_(std::make_shared<Peers>()) {
  port_->listen();
  thread_ = std::thread([this] { accept(); });
}

LoopbackServer::LoopbackServer(Handler handler, const std::filesystem::path& folder, uint16_t port)
    : handler_(std::move(handler)),
      socket_(std::in_place, folder, port),
      peers_(std::make_shared<Peers>()),
      thread_([this] { accept(); }) {}

LoopbackServer::~LoopbackServer() {
  {
    std::lock_guard lock(peers_->mutex);
    peers_->ending = true;
    for (Connection* each : peers_->open) each->shutdown();
    ::shutdown(listener(), SHUT_RDWR);
  }
  thread_.join();
  std::unique_lock lock(peers_->mutex);
  peers_->changed.wait(lock, [&] { return peers_->open.empty(); });
}

void LoopbackServer::accept() {
  for (bool failing = false;;) {
    const int descriptor = ::accept4(listener(), nullptr, nullptr, SOCK_CLOEXEC);
    const int error = errno;
    std::unique_lock lock(peers_->mutex);
    auto connection = descriptor < 0 ? nullptr : std::make_unique<Connection>(descriptor);
    if (peers_->ending) return;
    if (connection) {
      failing = false;
      sendAtOnce(descriptor);
      if (peers_->open.size() >= mostPeers_) {
        const auto hasRoom = [&] { return peers_->open.size() < mostPeers_ || peers_->ending; };
        // One whose thread is at work goes on to its end, so it may be the next one that leaves.
        do {
          (*std::ranges::min_element(peers_->open, {}, &Connection::lastUseUs))->shutdown();
        } while (!peers_->changed.wait_for(lock, kTimeToLeave, hasRoom));
      }
      if (!peers_->ending) serveOnNewThread(std::move(connection));
    } else if (error == EAGAIN && socket_) {
      socket_->restore();
    } else if (error != EINTR && error != ECONNABORTED) {
      // Out of descriptors or memory: the peer waits in the backlog until some are free.
      if (!std::exchange(failing, true)) {
        logError("server", "cannot accept just now: " + std::generic_category().message(error));
      }
      peers_->changed.wait_for(lock, std::chrono::milliseconds(50));
    }
  }
}

void LoopbackServer::serveOnNewThread(std::unique_ptr<Connection> connection) {
  Connection* const peer = connection.get();
  try {
    std::thread([this, peers = peers_, connection = std::move(connection)]() mutable {
      refuseSignalOfBrokenPipes();
      served = connection.get();
      try {
        handler_(*connection);
      } catch (const std::exception& error) {
        logError("server", std::string("a connection failed: ") + error.what());
      }
      std::lock_guard lock(peers->mutex);
      peers->open.erase(connection.get());
      connection.reset();
      peers->changed.notify_all();
    }).detach();
    peers_->open.insert(peer);
  } catch (const std::system_error& error) {
    logError("server", std::string("no thread for a connection: ") + error.what());
  }
}

bool LoopbackServer::isClientGone() {
  if (!served) return false;
  pollfd end{.fd = served->descriptor(), .events = POLLRDHUP, .revents = 0};
  return poll(&end, 1, 0) > 0;
}

}  // namespace base
