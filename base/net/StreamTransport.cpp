#include "base/net/StreamTransport.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <deque>
#include <mutex>
#include <optional>
#include <utility>

#include "base/PhoneErrors.h"
#include "base/Process.h"
#include "base/net/SocketFolder.h"

namespace base {
namespace {

class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  ~Descriptor() {
    if (number_ >= 0) ::close(number_);
  }
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  int operator*() const { return number_; }

 private:
  int number_;
};

/// One connection from the lookup to its end. run() occupies a thread; the rest is for any other.
class SocketLoop {
 public:
  explicit SocketLoop(StreamEvents events) : events_(std::move(events)) {}

  void run(const std::string& host, uint16_t port) {
    int error = *wakeUp_ < 0 ? EMFILE : connect(host, port);
    if (error == 0 && !closed_) {
      events_.connected();
      error = serve();
    }
    socket_ = Descriptor();
    if (!closed_) events_.ended(error == 0 ? 0 : phoneErrno(error));
  }

  void write(std::string bytes) {
    std::lock_guard lock(mutex_);
    queued_.push_back(std::move(bytes));
    eventfd_write(*wakeUp_, 1);
  }

  void close() {
    closed_ = true;
    eventfd_write(*wakeUp_, 1);
  }

 private:
  /// The socket's events; 0 when woken by write() or close().
  short poll(short events) const {
    pollfd descriptors[] = {{*socket_, events, 0}, {*wakeUp_, POLLIN, 0}};
    ::poll(descriptors, 2, -1);
    eventfd_t ignored = 0;
    if (descriptors[1].revents) eventfd_read(*wakeUp_, &ignored);
    return descriptors[0].revents;
  }

  int connect(const std::string& host, uint16_t port) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    int error = EHOSTUNREACH;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) return error;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> all(found, freeaddrinfo);
    for (const addrinfo* each = found; each && error != 0 && !closed_; each = each->ai_next) {
      error = connect(*each);
    }
    return error;
  }

  int connect(const addrinfo& address) {
    if (const auto opened = SocketFolder::openInsteadOf(*address.ai_addr)) {
      socket_ = Descriptor(opened->descriptor);
      return opened->error;
    }
    socket_ =
        Descriptor(::socket(address.ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (*socket_ < 0) return errno;
    const int on = 1;
    setsockopt(*socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    if (::connect(*socket_, address.ai_addr, address.ai_addrlen) == 0) return 0;
    if (errno != EINPROGRESS) return errno;
    while (poll(POLLOUT) == 0) {
      if (closed_) return ECANCELED;
    }
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(*socket_, SOL_SOCKET, SO_ERROR, &error, &size);
    return error;
  }

  /// Returns the errno that ended the connection, or 0.
  int serve() {
    while (!closed_) {
      if (const int error = send()) return error;
      if (!(poll(sending_ ? POLLIN | POLLOUT : POLLIN) & (POLLIN | POLLHUP | POLLERR))) continue;
      char bytes[65'536];
      const ssize_t count = ::recv(*socket_, bytes, sizeof bytes, 0);
      if (count == 0) return 0;
      if (count < 0 && errno != EAGAIN && errno != EINTR) return errno;
      if (count > 0) events_.received({bytes, static_cast<size_t>(count)});
    }
    return 0;
  }

  /// Sends what the socket takes without waiting.
  int send() {
    while (sending_ || takeNextWrite()) {
      const ssize_t count =
          ::send(*socket_, sending_->data() + sent_, sending_->size() - sent_, MSG_NOSIGNAL);
      if (count < 0) return errno == EAGAIN || errno == EINTR ? 0 : errno;
      sent_ += static_cast<size_t>(count);
      if (sent_ < sending_->size()) continue;
      sending_.reset();
      events_.written();
    }
    return 0;
  }

  bool takeNextWrite() {
    std::lock_guard lock(mutex_);
    if (queued_.empty()) return false;
    sending_ = std::move(queued_.front());
    queued_.pop_front();
    sent_ = 0;
    return true;
  }

  const StreamEvents events_;
  const Descriptor wakeUp_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
  std::atomic<bool> closed_ = false;
  std::mutex mutex_;
  std::deque<std::string> queued_;

  Descriptor socket_;
  std::optional<std::string> sending_;
  size_t sent_ = 0;
};

class SocketStream final : public Stream {
 public:
  explicit SocketStream(std::shared_ptr<SocketLoop> loop) : loop_(std::move(loop)) {}
  ~SocketStream() override { loop_->close(); }
  void write(std::string bytes) override { loop_->write(std::move(bytes)); }

 private:
  const std::shared_ptr<SocketLoop> loop_;
};

class SocketTransport final : public StreamTransport {
 public:
  std::unique_ptr<Stream> open(std::string host, uint16_t port, StreamEvents events) override {
    const auto loop = std::make_shared<SocketLoop>(std::move(events));
    globalExecutor()->post([loop, host = std::move(host), port] { loop->run(host, port); });
    return std::make_unique<SocketStream>(loop);
  }
};

struct Chosen {
  std::mutex mutex;
  std::shared_ptr<StreamTransport> transport = std::make_shared<SocketTransport>();
};

}  // namespace

std::shared_ptr<StreamTransport> StreamTransport::current() {
  const auto& chosen = shared<Chosen>();
  std::lock_guard lock(chosen->mutex);
  return chosen->transport;
}

void StreamTransport::use(std::shared_ptr<StreamTransport> transport) {
  const auto& chosen = shared<Chosen>();
  std::lock_guard lock(chosen->mutex);
  chosen->transport.swap(transport);
}

}  // namespace base
