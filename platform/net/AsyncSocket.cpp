#include "platform/net/AsyncSocket.h"

#include <cerrno>
#include <deque>
#include <mutex>

#include "base/PhoneErrors.h"
#include "base/net/StreamTransport.h"
#include "platform/net/NetworkFacts.h"

namespace platform {

/// What a socket shares with its connections. The mutex guards the connections' state too.
struct AsyncSocket::Owner {
  std::mutex mutex;
  std::weak_ptr<AsyncSocketDelegate> delegate;
  Queue queue = Queue::global();
};

/// One connection with its queued reads and writes. Call with the owner's mutex held.
class AsyncSocket::Connection : public std::enable_shared_from_this<Connection> {
 public:
  explicit Connection(std::shared_ptr<Owner> owner) : owner_(std::move(owner)) {}

  bool hasEnded() const { return state_ == State::ended; }
  bool isConnected() const { return state_ == State::connected || state_ == State::closedByPeer; }

  void open(const QString& host, uint16_t port, double timeout) {
    if (NetworkFacts::current().status == NetworkFacts::none)
      return end(base::PhoneErrno::noNetwork);
    NetworkFacts::whenLost(weak_from_this(),
                           locked([](Connection& self) { self.end(base::PhoneErrno::noNetwork); }));
    connectTimer_ = startTimer(timeout);
    stream_ = base::StreamTransport::current()->open(
        host.toStdString(), port,
        {.connected = locked([=](Connection& self) { self.connected(host, port); }),
         .written = locked(&Connection::written),
         .received = locked(&Connection::received),
         .ended = locked(&Connection::streamEnded)});
  }

  void write(const QByteArray& data, double timeout, int64_t tag) {
    writes_.push_back({.data = data, .timeout = timeout, .tag = tag});
    if (isConnected() && writes_.size() == 1) startWrite();
  }

  void read(qsizetype length, double timeout, int64_t tag) {
    reads_.push_back({.length = length, .timeout = timeout, .tag = tag});
    if (isConnected()) finishReads();
  }

  void close() {
    closedByUser_ = true;
    if (!hasEnded()) end(0);
  }

  /// What a closed connection has queued must not pass for its successor's.
  void supersede() { muted_ = closedByUser_; }

 private:
  enum class State { connecting, connected, closedByPeer, ended };
  /// Running while somebody holds it.
  using Timer = std::shared_ptr<void>;

  struct Job {
    QByteArray data;       // of a write
    qsizetype length = 0;  // of a read
    double timeout = -1;
    int64_t tag = 0;
    Timer timer;  // runs from when the job is the first in its queue
  };

  /// A callback for other threads: runs the step under the lock, unless the connection has ended.
  template <class Step>
  struct Locked {
    template <class... Arguments>
    void operator()(Arguments... arguments) const {
      const auto self = connection.lock();
      if (!self) return;
      std::lock_guard lock(self->owner_->mutex);
      if (!self->hasEnded()) std::invoke(step, *self, arguments...);
    }
    std::weak_ptr<Connection> connection;
    Step step;
  };
  template <class Step>
  Locked<Step> locked(Step step) {
    return {weak_from_this(), std::move(step)};
  }

  Timer startTimer(double timeout) {
    if (timeout < 0) return nullptr;
    const auto timer = std::make_shared<base::Delayed>();
    const Queue queue = Queue::global();
    const Timer running(timer.get(), [queue, timer](void*) { queue.cancel(*timer); });
    *timer = queue.after(timeout, locked([weak = std::weak_ptr(running)](Connection& self) {
                           if (!weak.expired()) self.end(base::phoneErrno(ETIMEDOUT));
                         }));
    return running;
  }

  void connected(const QString& host, uint16_t port) {
    state_ = State::connected;
    connectTimer_.reset();
    notify([=](AsyncSocketDelegate& delegate) { delegate.didConnectToHost(host, port); });
    if (!writes_.empty()) startWrite();
    finishReads();
  }

  void startWrite() {
    Job& job = writes_.front();
    job.timer = startTimer(job.timeout);
    stream_->write(job.data.toStdString());
  }

  void written() {
    const int64_t tag = writes_.front().tag;
    writes_.pop_front();
    notify([tag](AsyncSocketDelegate& delegate) { delegate.didWriteData(tag); });
    if (!writes_.empty()) startWrite();
  }

  void received(std::string_view bytes) {
    received_.append(bytes.data(), static_cast<qsizetype>(bytes.size()));
    finishReads();
  }

  /// What the peer sent before it closed can still be read.
  void streamEnded(int error) {
    state_ = State::closedByPeer;
    error == 0 ? finishReads() : end(error);
  }

  void finishReads() {
    while (!reads_.empty() && reads_.front().length <= received_.size()) {
      const QByteArray data = received_.left(reads_.front().length);
      const int64_t tag = reads_.front().tag;
      received_.remove(0, data.size());
      reads_.pop_front();
      notify([=](AsyncSocketDelegate& delegate) { delegate.didReadData(data, tag); });
    }
    if (state_ == State::closedByPeer && (received_.isEmpty() || !reads_.empty())) return end(0);
    if (!reads_.empty() && !reads_.front().timer) {
      reads_.front().timer = startTimer(reads_.front().timeout);
    }
  }

  void end(int code) {
    state_ = State::ended;
    stream_.reset();
    connectTimer_.reset();
    reads_.clear();
    writes_.clear();
    const Error error = code == 0 ? Error() : Error{kSocketErrorDomain, code, {}, {}};
    notify([error](AsyncSocketDelegate& delegate) { delegate.didDisconnect(error); }, true);
  }

  /// The delegate is looked up at delivery, so one that was cleared meanwhile hears nothing.
  void notify(std::function<void(AsyncSocketDelegate&)> event, bool isEnd = false) {
    owner_->queue.async([self = shared_from_this(), event = std::move(event), isEnd] {
      std::unique_lock lock(self->owner_->mutex);
      if (self->muted_ && !isEnd) return;
      const auto delegate = self->owner_->delegate.lock();
      lock.unlock();
      if (delegate) event(*delegate);
    });
  }

  const std::shared_ptr<Owner> owner_;
  std::unique_ptr<base::Stream> stream_;
  Timer connectTimer_;
  std::deque<Job> reads_;
  std::deque<Job> writes_;
  QByteArray received_;
  State state_ = State::connecting;
  bool closedByUser_ = false;
  bool muted_ = false;
};

AsyncSocket::AsyncSocket(const std::weak_ptr<AsyncSocketDelegate>& delegate, const Queue& queue)
    : owner_(std::make_shared<Owner>()) {
  owner_->delegate = delegate;
  owner_->queue = queue;
}

AsyncSocket::~AsyncSocket() {
  setDelegate({});
  disconnect();
}

void AsyncSocket::setDelegate(const std::weak_ptr<AsyncSocketDelegate>& delegate) {
  std::lock_guard lock(owner_->mutex);
  owner_->delegate = delegate;
}

bool AsyncSocket::connectToHost(const QString& host, uint16_t port, double timeout) {
  std::lock_guard lock(owner_->mutex);
  if (isOpen()) return false;
  if (connection_) connection_->supersede();
  connection_ = std::make_shared<Connection>(owner_);
  connection_->open(host, port, timeout);
  return true;
}

void AsyncSocket::writeData(const QByteArray& data, double timeout, int64_t tag) {
  std::lock_guard lock(owner_->mutex);
  if (isOpen()) connection_->write(data, timeout, tag);
}

void AsyncSocket::readDataToLength(qsizetype length, double timeout, int64_t tag) {
  std::lock_guard lock(owner_->mutex);
  if (isOpen()) connection_->read(length, timeout, tag);
}

bool AsyncSocket::isConnected() const {
  std::lock_guard lock(owner_->mutex);
  return connection_ && connection_->isConnected();
}

void AsyncSocket::disconnect() {
  std::lock_guard lock(owner_->mutex);
  if (connection_) connection_->close();
}

bool AsyncSocket::isOpen() const {
  return connection_ && !connection_->hasEnded();
}

}  // namespace platform
