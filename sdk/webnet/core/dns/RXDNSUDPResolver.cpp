#include "sdk/webnet/core/dns/RXDNSUDPResolver.h"

#include <arpa/inet.h>
#include <sys/socket.h>

#include "base/Bytes.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/net/LoopbackServer.h"
#include "sdk/webnet/core/device/RXInfo.h"

namespace webnet {
namespace {

constexpr uint16_t kIdentifier = 0xFF00;
constexpr uint16_t kRecursionDesired = 0x0100;
constexpr uint16_t kResponseFlag = 0x8000;
constexpr uint16_t kTypeA = 1;
constexpr uint16_t kTypeAAAA = 28;
constexpr size_t kHeaderSize = 12;
constexpr size_t kMostQuestionBytes = 128;
constexpr size_t kMostLabelBytes = 63;
constexpr size_t kMostDatagramBytes = 1024;
constexpr int kMostTtl = 3600;

/// Name, type and class; empty when the host cannot be asked for.
std::string questionFor(const QString& host) {
  if (std::ranges::any_of(host, [](QChar each) { return each.unicode() > 127; })) return {};
  base::ByteWriter question;
  const std::string name = host.toStdString();
  for (const std::string_view label : base::split(name, '.')) {
    if (label.empty() || label.size() > kMostLabelBytes) return {};
    question.writeCounted<uint8_t>(label);
  }
  question.write<uint8_t>(0).write<uint16_t>(kTypeA).write<uint16_t>(1);
  return question.size() <= kMostQuestionBytes ? question.bytes() : "";
}

std::string queryOf(const std::string& question) {
  base::ByteWriter query;
  query.write<uint16_t>(kIdentifier).write<uint16_t>(kRecursionDesired).write<uint16_t>(1);
  return query.write(std::string(6, '\0')).write(question).bytes();
}

QString addressText(int family, const void* bytes) {
  char text[INET6_ADDRSTRLEN] = {};
  return inet_ntop(family, bytes, text, sizeof text) ? QString(text) : QString();
}

void skipName(base::ByteReader& reader) {
  while (const uint8_t length = reader.read<uint8_t>()) {
    if (length >= 0xC0) return reader.skip(1);  // a pointer ends the name
    reader.skip(length);
  }
}

QList<RXDNSRecord> readRecords(base::ByteReader reader, int count) {
  QList<RXDNSRecord> records;
  for (; count > 0 && reader.ok(); --count) {
    skipName(reader);
    const auto type = reader.read<uint16_t>();
    reader.skip(2);
    const int ttl = std::min(reader.read<int32_t>(), kMostTtl);
    const std::string_view data = reader.takeCounted<uint16_t>();
    if ((type == kTypeA && data.size() == 4) || (type == kTypeAAAA && data.size() == 16)) {
      const QString text = addressText(type == kTypeA ? AF_INET : AF_INET6, data.data());
      records.append({text, ttl, base::clock().wallSeconds()});
    }
  }
  return records;
}

/// nullopt when the datagram is no response to this question.
std::optional<RXDNSManagerItem> readResponse(std::string_view datagram,
                                             const std::string& question) {
  if (datagram.size() <= 5) return RXDNSManagerItem{.err = RXDNSUDPResolver::tooShortForQuestions};
  if (datagram.size() <= 7) return RXDNSManagerItem{.err = RXDNSUDPResolver::tooShortForAnswers};
  base::ByteReader reader(datagram);
  if (reader.read<uint16_t>() != kIdentifier || !(reader.read<uint16_t>() & kResponseFlag))
    return std::nullopt;
  const int questions = reader.read<uint16_t>();
  // A server that refuses may leave the question out.
  if (questions == 0) return RXDNSManagerItem{.err = RXDNSUDPResolver::noAddress};
  if (questions != 1) return std::nullopt;
  const int count = reader.read<uint16_t>();
  reader.skip(kHeaderSize - 8);
  const std::string_view asked = reader.take(question.size());
  if (reader.ok() && !base::equalIgnoringCase(asked, question)) return std::nullopt;
  const QList<RXDNSRecord> records = readRecords(reader, count);
  return RXDNSManagerItem{.records = records,
                          .err = records.isEmpty() ? RXDNSUDPResolver::noAddress : 0};
}

sockaddr_in addressOf(const QString& text, uint16_t port) {
  sockaddr_in server{.sin_family = AF_INET, .sin_port = htons(port)};
  inet_pton(AF_INET, text.toLatin1().constData(), &server.sin_addr);
  return server;
}

/// The kernel drops what other senders send to a connected socket.
template <class Address>
bool connectTo(const base::Connection& socket, const Address& server) {
  const auto* const raw = reinterpret_cast<const sockaddr*>(&server);
  return ::connect(socket.descriptor(), raw, sizeof server) == 0;
}

bool setTimeout(const base::Connection& socket, int option, int64_t ms) {
  const timeval limit{ms / 1000, ms % 1000 * 1000};
  return setsockopt(socket.descriptor(), SOL_SOCKET, option, &limit, sizeof limit) == 0;
}

int openSocket(int family = AF_INET, int type = SOCK_DGRAM) {
  return ::socket(family, type | SOCK_CLOEXEC, 0);
}

}  // namespace

bool RXDNSRecord::expired() const {
  return nowSeconds() > static_cast<double>(timeStamp) + ttl;
}

RXDNSUDPResolver::RXDNSUDPResolver()
    : RXDNSUDPResolver(setting("dns.address"), setting("dns.port").toUShort()) {}

RXDNSUDPResolver::RXDNSUDPResolver(const QString& address, uint16_t port, base::Millis timeout)
    : address_(address), port_(port), timeout_(timeout) {}

RXDNSManagerItem RXDNSUDPResolver::query(const QString& host) const {
  const sockaddr_in server = addressOf(address_, port_);
  // The cloud at home takes the same messages in its folder: at a port, anybody could answer.
  const auto home = base::SocketFolder::insteadOf(reinterpret_cast<const sockaddr&>(server));
  base::Connection socket(home ? openSocket(AF_UNIX, SOCK_STREAM) : openSocket());
  if (socket.descriptor() < 0) {
    base::logError("webnet", "create socket failed: " + std::generic_category().message(errno));
    return {.err = noSocket};
  }
  if (!setTimeout(socket, SO_SNDTIMEO, timeout_.count())) return {.err = noTimeout};
  const std::string question = questionFor(host);
  const bool isConnected = home ? connectTo(socket, *home) : connectTo(socket, server);
  if (question.empty() || !isConnected || !socket.write(queryOf(question))) return {.err = notSent};
  const int64_t deadline = base::clock().monotonicMs() + timeout_.count();
  for (int64_t left = timeout_.count(); left > 0; left = deadline - base::clock().monotonicMs()) {
    if (!setTimeout(socket, SO_RCVTIMEO, left)) return {.err = noTimeout};
    const std::string datagram = socket.readSome(kMostDatagramBytes);
    if (datagram.empty()) break;
    if (const auto item = readResponse(datagram, question)) return *item;
  }
  return {.err = notReceived};
}

QString RXDNSUDPResolver::localIp() const {
  const base::Connection socket(openSocket());
  connectTo(socket, addressOf(address_, port_));
  sockaddr_in local{};
  socklen_t size = sizeof local;
  if (getsockname(socket.descriptor(), reinterpret_cast<sockaddr*>(&local), &size) != 0) return {};
  return addressText(AF_INET, &local.sin_addr);
}

}  // namespace webnet
