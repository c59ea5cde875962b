#include "platform/net/AsyncSocket.h"

#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <mutex>
#include <optional>

#include "base/PhoneErrors.h"

namespace platform {
namespace {

constexpr int64_t kNever = INT64_MAX;

int64_t dueUs(double timeout) {
  if (timeout < 0) return kNever;
  return base::clock().monotonicUs() + static_cast<int64_t>(timeout * 1e6);
}

Error errorOf(int number) {
  return {kSocketErrorDomain, base::phoneErrno(number), {}, {}};
}

class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  ~Descriptor() {
    if (number_ >= 0) ::close(number_);
  }
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  int operator*() const { return number_; }

 private:
  int number_;
};

}  // namespace

/// What the socket's users and its thread share.
class AsyncSocket::Link {
 public:
  struct Job {
    QByteArray data;       // of a write
    qsizetype length = 0;  // of a read
    double timeout = -1;
    int64_t tag = 0;
    int64_t dueUs = 0;  // 0 until it is the first in its row
  };

  template <class Tell>
  void tell(Tell tell) {
    std::lock_guard lock(mutex);
    queue.async([delegate = delegate, tell = std::move(tell)] {
      if (const auto owner = delegate.lock()) tell(*owner);
    });
  }

  void wake() const { eventfd_write(*alarm, 1); }

  std::mutex mutex;
  std::weak_ptr<AsyncSocketDelegate> delegate;
  Queue queue = Queue::global();
  std::deque<Job> reads;
  std::deque<Job> writes;
  bool busy = false;  // from connectToHost() to the end of the connection
  bool connected = false;
  bool closing = false;
  const Descriptor alarm{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
  const base::ExecutorPtr executor = base::makeExecutor("socket");
};

/// One connection from its first address to its end, on the socket's thread.
class AsyncSocket::Connection {
 public:
  explicit Connection(Link& link) : link_(link) {}

  void run(const QString& host, uint16_t port, double timeout) {
    const Error failure = connect(host.toStdString(), port, dueUs(timeout));
    const Error end = failure || isClosing() ? failure : serve(host, port);
    {
      std::lock_guard lock(link_.mutex);
      link_.reads.clear();
      link_.writes.clear();
      link_.busy = link_.connected = link_.closing = false;
    }
    link_.tell([end](AsyncSocketDelegate& owner) { owner.didDisconnect(end); });
  }

 private:
  bool isClosing() const {
    std::lock_guard lock(link_.mutex);
    return link_.closing;
  }

  /// Waits for the socket or for a word from the users; 0 when the time is over.
  short poll(short events, int64_t untilUs) const {
    const int64_t now = base::clock().monotonicUs();
    if (untilUs != kNever && untilUs <= now) return 0;
    const int64_t rest = untilUs == kNever ? -1 : (untilUs - now + 999) / 1000;
    pollfd descriptors[] = {{*socket_, events, 0}, {*link_.alarm, POLLIN, 0}};
    ::poll(descriptors, 2, static_cast<int>(std::min<int64_t>(rest, 3'600'000)));
    eventfd_t ignored = 0;
    if (descriptors[1].revents) eventfd_read(*link_.alarm, &ignored);
    return descriptors[0].revents;
  }

  Error connect(const std::string& host, uint16_t port, int64_t untilUs) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) {
      return errorOf(EHOSTUNREACH);
    }
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> all(found, freeaddrinfo);
    int error = EHOSTUNREACH;
    for (const addrinfo* each = found; each && !isClosing(); each = each->ai_next) {
      error = connect(*each, untilUs);
      if (error == 0 || error == ETIMEDOUT) break;
    }
    return error == 0 ? Error() : errorOf(error);
  }

  int connect(const addrinfo& address, int64_t untilUs) {
    socket_ =
        Descriptor(::socket(address.ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    const int on = 1;
    setsockopt(*socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    if (::connect(*socket_, address.ai_addr, address.ai_addrlen) == 0) return 0;
    if (errno != EINPROGRESS) return errno;
    while (!isClosing()) {
      if (base::clock().monotonicUs() >= untilUs) return ETIMEDOUT;
      if (poll(POLLOUT, untilUs) == 0) continue;
      int error = 0;
      socklen_t size = sizeof error;
      getsockopt(*socket_, SOL_SOCKET, SO_ERROR, &error, &size);
      return error;
    }
    return 0;
  }

  /// Until the end, which it returns.
  Error serve(const QString& host, uint16_t port) {
    {
      std::lock_guard lock(link_.mutex);
      link_.connected = true;
    }
    link_.tell([=](AsyncSocketDelegate& owner) { owner.didConnectToHost(host, port); });
    for (;;) {
      const auto end = finishReads();
      if (end) return *end;
      const auto writeEnd = send();
      if (writeEnd) return *writeEnd;
      const auto [events, untilUs] = wanted();
      if (isClosing() && !(events & POLLOUT)) return {};
      if (untilUs <= base::clock().monotonicUs()) return errorOf(ETIMEDOUT);
      if (poll(events, untilUs) & (POLLIN | POLLHUP | POLLERR)) {
        if (const auto readEnd = receive()) return *readEnd;
      }
    }
  }

  /// What to wait for, and how long the first read and the first write may still take.
  std::pair<short, int64_t> wanted() const {
    std::lock_guard lock(link_.mutex);
    short events = peerClosed_ ? 0 : POLLIN;
    int64_t untilUs = kNever;
    for (auto* row : {&link_.reads, &link_.writes}) {
      if (row->empty()) continue;
      if (row->front().dueUs == 0) row->front().dueUs = dueUs(row->front().timeout);
      untilUs = std::min(untilUs, row->front().dueUs);
    }
    if (!link_.writes.empty()) events |= POLLOUT;
    return {events, untilUs};
  }

  std::optional<Error> receive() {
    char bytes[65'536];
    const ssize_t count = ::recv(*socket_, bytes, sizeof bytes, 0);
    if (count > 0) received_.append(bytes, count);
    if (count == 0) peerClosed_ = true;
    if (count < 0 && errno != EAGAIN && errno != EINTR) return errorOf(errno);
    return std::nullopt;
  }

  /// Tells every read whose bytes are there. What a closed peer has sent before is still told.
  std::optional<Error> finishReads() {
    std::unique_lock lock(link_.mutex);
    while (!link_.reads.empty() && link_.reads.front().length <= received_.size()) {
      const Link::Job job = std::move(link_.reads.front());
      link_.reads.pop_front();
      const QByteArray data = received_.left(job.length);
      received_.remove(0, job.length);
      lock.unlock();
      link_.tell([=](AsyncSocketDelegate& owner) { owner.didReadData(data, job.tag); });
      lock.lock();
    }
    const bool nothingLeft = received_.isEmpty() || !link_.reads.empty();
    if (peerClosed_ && nothingLeft) return Error();
    return std::nullopt;
  }

  std::optional<Error> send() {
    std::unique_lock lock(link_.mutex);
    while (!link_.writes.empty()) {
      const QByteArray data = link_.writes.front().data;
      lock.unlock();
      const ssize_t count = ::send(*socket_, data.constData() + sent_,
                                   static_cast<size_t>(data.size() - sent_), MSG_NOSIGNAL);
      if (count < 0 && errno == EAGAIN) return std::nullopt;
      if (count < 0 && errno != EINTR) return errorOf(errno);
      sent_ += std::max<ssize_t>(count, 0);
      lock.lock();
      if (link_.closing) return std::nullopt;  // the row is empty now
      if (sent_ < data.size()) continue;
      const int64_t tag = link_.writes.front().tag;
      link_.writes.pop_front();
      sent_ = 0;
      lock.unlock();
      link_.tell([tag](AsyncSocketDelegate& owner) { owner.didWriteData(tag); });
      lock.lock();
    }
    return std::nullopt;
  }

  Link& link_;
  Descriptor socket_;
  QByteArray received_;
  qsizetype sent_ = 0;  // of the first write
  bool peerClosed_ = false;
};

AsyncSocket::AsyncSocket(const std::weak_ptr<AsyncSocketDelegate>& delegate, const Queue& queue)
    : link_(std::make_shared<Link>()) {
  link_->delegate = delegate;
  link_->queue = queue;
}

AsyncSocket::~AsyncSocket() {
  setDelegate({});
  disconnect();
}

void AsyncSocket::setDelegate(const std::weak_ptr<AsyncSocketDelegate>& delegate) {
  std::lock_guard lock(link_->mutex);
  link_->delegate = delegate;
}

void AsyncSocket::setQueue(const Queue& queue) {
  std::lock_guard lock(link_->mutex);
  link_->queue = queue;
}

bool AsyncSocket::connectToHost(const QString& host, uint16_t port, double timeout) {
  {
    std::lock_guard lock(link_->mutex);
    if (std::exchange(link_->busy, true)) return false;
  }
  link_->executor->post(
      [link = link_, host, port, timeout] { Connection(*link).run(host, port, timeout); });
  return true;
}

void AsyncSocket::writeData(const QByteArray& data, double timeout, int64_t tag) {
  {
    std::lock_guard lock(link_->mutex);
    if (!link_->busy || link_->closing) return;
    link_->writes.push_back({.data = data, .timeout = timeout, .tag = tag});
  }
  link_->wake();
}

void AsyncSocket::readDataToLength(qsizetype length, double timeout, int64_t tag) {
  {
    std::lock_guard lock(link_->mutex);
    if (!link_->busy || link_->closing) return;
    link_->reads.push_back({.length = length, .timeout = timeout, .tag = tag});
  }
  link_->wake();
}

bool AsyncSocket::isConnected() const {
  std::lock_guard lock(link_->mutex);
  return link_->connected && !link_->closing;
}

void AsyncSocket::disconnect() {
  {
    std::lock_guard lock(link_->mutex);
    if (!link_->busy) return;
    link_->closing = true;
    link_->reads.clear();
    link_->writes.clear();
  }
  link_->wake();
}

}  // namespace platform
