#include "service/access/PhoneProtocols.h"

#include <condition_variable>

#include "base/Bytes.h"
#include "base/Executor.h"

namespace service {
namespace {

constexpr std::string_view kMagic("qel\0", 4);
constexpr size_t kHeadSize = 8;
constexpr uint32_t kLargestPacket = 16 << 20;
/// Edited documents and the pictures of notes come whole, and with a large file the list of its
/// blocks.
constexpr size_t kLargestExpected = 64 << 20;
constexpr size_t kMostOfEachUser = 128 << 20;
/// A client that reads nothing for so long, in the middle of a message, is gone.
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
    std::unique_lock lock(mutex_);
    awaitTurn(lock);
    write(lock, bytes, kLongestStallMs);
    sendPushes(lock);
  }

  /// Returns at once: a client that reads nothing must not hold up whoever has news for it.
  void push(std::string bytes) {
    std::lock_guard lock(mutex_);
    next_ = std::move(bytes);
    if (isWriting_) return;  // whoever writes sends it next
    base::globalExecutor()->post([line = shared_from_this()] {
      std::unique_lock lock(line->mutex_);
      if (!line->isWriting_) line->sendPushes(lock);
    });
  }

  void end() {
    std::unique_lock lock(mutex_);
    awaitTurn(lock);
    connection_ = nullptr;
  }

 private:
  void awaitTurn(std::unique_lock<std::mutex>& lock) {
    hasWritten_.wait(lock, [&] { return !isWriting_; });
  }

  void sendPushes(std::unique_lock<std::mutex>& lock) {
    while (const auto bytes = std::exchange(next_, std::nullopt)) {
      write(lock, *bytes, kLongestPushMs);
    }
  }

  /// Gives the lock back while the client reads.
  void write(std::unique_lock<std::mutex>& lock, std::string_view bytes, int longestMs) {
    if (!connection_) return;
    isWriting_ = true;
    lock.unlock();
    connection_->setWriteTimeout(longestMs);
    if (!connection_->write(bytes)) connection_->shutdown();
    lock.lock();
    isWriting_ = false;
    hasWritten_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable hasWritten_;
  base::Connection* connection_;
  std::optional<std::string> next_;
  bool isWriting_ = false;
};

}  // namespace

void PhoneProtocols::serve(base::Connection& connection) {
  const std::string start = connection.peek(kMagic.size());
  if (start == kMagic) return serveLongConnection(connection);
  for (const auto& [name, serveOther] : others_) {
    if (start.starts_with(name)) return serveOther(connection);
  }
  base::HttpServer::serve(
      [this](const base::HttpRequest& request, base::Connection& peer) {
        const bool isPacket = request.method == "POST" && request.body.starts_with(kMagic);
        return isPacket ? answerPost(request, peer) : http_(request, peer);
      },
      connection, std::bind_front(&PhoneProtocols::admit, this));
}

std::shared_ptr<base::ArrivingBytes::Message> PhoneProtocols::admit(const base::HttpRequest& head,
                                                                    size_t size) {
  const bool isLarge = size > base::ArrivingBytes::kAlways;
  if (const auto sender = isLarge && senderOf_ ? senderOf_(head) : std::nullopt) {
    return size <= kLargestExpected ? shareOf(*sender) : nullptr;
  }
  return size <= kLargestPacket ? shareOf(0) : nullptr;
}

std::shared_ptr<base::ArrivingBytes::Message> PhoneProtocols::shareOf(uint64_t user) {
  const std::lock_guard lock(mutex_);
  base::ArrivingBytes& share = shares_.try_emplace(user, kMostOfEachUser).first->second;
  return std::make_shared<base::ArrivingBytes::Message>(share);
}

void PhoneProtocols::serveLongConnection(base::Connection& connection) {
  const auto line = std::make_shared<Line>(connection);
  const auto end = [](Line* ending) { ending->end(); };
  const std::unique_ptr<Line, decltype(end)> ending(line.get(), end);
  const auto client = std::make_shared<AccessClient>();
  client->push = [line](std::string bytes) { line->push(std::move(bytes)); };

  while (true) {
    const std::string head = connection.peek(kHeadSize);
    if (head.size() < kHeadSize || !head.starts_with(kMagic)) break;
    const auto size =
        base::ByteReader::numberAt<uint32_t>(head.data() + kMagic.size(), base::ByteOrder::big);
    if (size < kHeadSize || size > kLargestPacket) break;
    const auto arriving = shareOf(client->user);
    const auto packet =
        connection.read(size, [&](size_t count) { return arriving->mayHold(count); });
    if (!packet) break;
    const AccessReply reply = server_.answer(client, *packet, arriving.get());
    if (reply.closes) break;
    if (!reply.bytes.empty()) line->send(reply.bytes);
  }
}

std::optional<base::HttpResponse> PhoneProtocols::answerPost(const base::HttpRequest& request,
                                                             base::Connection& connection) {
  const auto client = std::make_shared<AccessClient>();
  client->isHttp = true;
  const AccessReply reply = server_.answer(client, request.body, request.admission.get());
  if (reply.bytes.empty()) {
    // Silence: the client gives up in the end.
    if (!reply.closes) connection.peek(1 << 20);
    return std::nullopt;
  }
  return base::HttpResponse{200, {{"Content-Type", "application/octet-stream"}}, reply.bytes};
}

}  // namespace service
