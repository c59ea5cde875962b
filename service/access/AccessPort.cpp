#include "service/access/AccessPort.h"

#include "base/Bytes.h"
#include "base/Executor.h"
#include "base/Wait.h"

namespace service {
namespace {

constexpr std::string_view kMagic("qel\0", 4);
constexpr std::string_view kLoginFrameStart = "\x02";
constexpr size_t kHeadSize = 8;
constexpr uint32_t kLargestPacket = 16 << 20;
constexpr size_t kLargestForm = 4 << 20;
/// Edited documents and the pictures of notes come whole, and with a large file the list of its
/// blocks.
constexpr size_t kLargestExpected = 64 << 20;
constexpr size_t kMostOfStrangers = 32 << 20;
constexpr size_t kMostExpected = 128 << 20;
/// A client that sends or reads nothing for so long, in the middle of a message, is gone.
constexpr int kLongestStallMs = 30'000;
/// Whoever has pushes for many clients waits for those that read nothing.
constexpr int kLongestPushMs = 1'000;

/// The way to one client. Its own thread answers; pushes come from any other, perhaps after the
/// connection has ended.
class Line : public std::enable_shared_from_this<Line> {
 public:
  explicit Line(base::Connection& connection) : connection_(&connection) {}

  /// Waits for the client to read, and gives it up when it doesn't.
  void send(std::string_view bytes) {
    std::lock_guard lock(mutex_);
    write(bytes);
    sendNextPushes();
  }

  /// Returns at once: a client that reads nothing must not hold up whoever has news for it.
  void push(std::string bytes) {
    std::lock_guard lock(pushMutex_);
    next_ = std::move(bytes);
    if (std::exchange(isPushing_, true)) return;
    base::globalExecutor()->post([line = shared_from_this()] { line->sendPushes(); });
  }

  void end() {
    std::lock_guard lock(mutex_);
    connection_ = nullptr;
  }

 private:
  void sendPushes() {
    const std::unique_lock lock(mutex_, base::Millis(kLongestPushMs));
    if (lock) return sendNextPushes();
    // Behind the response that the client is reading.
    std::lock_guard pushLock(pushMutex_);
    isPushing_ = false;
  }

  // Call these with the lock.

  void sendNextPushes() {
    while (const std::optional<std::string> bytes = takeNext()) {
      if (!connection_) return;
      connection_->setWriteTimeout(kLongestPushMs);
      write(*bytes);
      connection_->setWriteTimeout(kLongestStallMs);
    }
  }

  void write(std::string_view bytes) {
    if (connection_ && !connection_->write(bytes)) connection_->shutdown();
  }

  std::optional<std::string> takeNext() {
    std::lock_guard lock(pushMutex_);
    isPushing_ = next_.has_value();
    return std::exchange(next_, std::nullopt);
  }

  std::timed_mutex mutex_;
  base::Connection* connection_;
  std::mutex pushMutex_;
  std::optional<std::string> next_;
  bool isPushing_ = false;
};

}  // namespace

AccessPort::AccessPort(AccessServer& server, base::HttpServer::Handler others, base::HeldPort port,
                       base::LoopbackServer::Handler logins, Expects expects)
    : server_(server),
      others_(std::move(others)),
      logins_(std::move(logins)),
      expects_(std::move(expects)),
      strangers_(kMostOfStrangers),
      expected_(kMostExpected),
      listener_([this](base::Connection& connection) { serve(connection); }, std::move(port)) {}

void AccessPort::serve(base::Connection& connection) {
  if (logins_ && connection.peek(1) == kLoginFrameStart) return logins_(connection);
  if (connection.peek(kMagic.size()) == kMagic) return serveLongConnection(connection);
  base::HttpServer::serve(
      [this](const base::HttpRequest& request, base::Connection& peer) {
        const bool isPacket = request.method == "POST" && request.body.starts_with(kMagic);
        return isPacket ? answerPost(request, peer) : others_(request, peer);
      },
      connection,
      [&](const base::HttpRequest& head, size_t size) { return admit(head, size, connection); });
}

std::shared_ptr<base::ArrivingBytes::Message> AccessPort::admit(const base::HttpRequest& head,
                                                                size_t size,
                                                                base::Connection& connection) {
  if (size > base::ArrivingBytes::kAlways && expects_ && expects_(head, connection)) {
    return size <= kLargestExpected ? expected_.begin() : nullptr;
  }
  const bool isPacket = size > kLargestForm && connection.peek(kMagic.size()) == kMagic;
  return size <= (isPacket ? kLargestPacket : kLargestForm) ? strangers_.begin() : nullptr;
}

void AccessPort::serveLongConnection(base::Connection& connection) {
  connection.setWriteTimeout(kLongestStallMs);
  const auto line = std::make_shared<Line>(connection);
  const auto client = std::make_shared<AccessClient>();
  client->push = [line](std::string bytes) { line->push(std::move(bytes)); };

  bool isOpen = true;
  while (isOpen) {
    const std::string head = connection.peek(kHeadSize);
    if (head.size() < kHeadSize || !head.starts_with(kMagic)) break;
    const auto size =
        base::ByteReader::numberAt<uint32_t>(head.data() + kMagic.size(), base::ByteOrder::big);
    if (size < kHeadSize || size > kLargestPacket) break;
    const bool isKnown = client->user != 0;
    if (isKnown) connection.setKnown();
    const auto arriving = (isKnown ? expected_ : strangers_).begin();
    const bool isWhole = connection.holds(size);  // as most are
    if (!isWhole) connection.setReadTimeout(kLongestStallMs);
    const auto packet =
        connection.read(size, [&](size_t count) { return arriving->mayHold(count); });
    if (!isWhole) connection.setReadTimeout(0);
    if (!packet) break;
    for (const AccessReply& reply : server_.answer(client, *packet, arriving.get())) {
      if (reply.delay.count() > 0) base::pause(reply.delay);
      line->send(reply.bytes);
      isOpen = isOpen && !reply.closes;
    }
  }
  line->end();
}

std::optional<base::HttpResponse> AccessPort::answerPost(const base::HttpRequest& request,
                                                         base::Connection& connection) {
  const auto client = std::make_shared<AccessClient>();
  client->isHttp = true;
  const std::vector<AccessReply> replies =
      server_.answer(client, request.body, request.admission.get());
  // Silence: the client gives up in the end.
  if (replies.empty()) {
    connection.peek(1 << 20);
    return std::nullopt;
  }
  const AccessReply& reply = replies.front();
  if (reply.delay.count() > 0) base::pause(reply.delay);
  if (reply.bytes.empty()) return std::nullopt;
  return base::HttpResponse{200, {{"Content-Type", "application/octet-stream"}}, reply.bytes};
}

}  // namespace service
