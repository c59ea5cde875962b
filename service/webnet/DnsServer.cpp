#include "service/webnet/DnsServer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <system_error>

#include "base/Bytes.h"
#include "base/Text.h"

namespace service {
namespace {

constexpr uint16_t kResponseFlag = 0x8000;
constexpr uint16_t kOpcodeBits = 0x7800;
constexpr uint16_t kAuthoritative = 0x0400;
constexpr uint16_t kRecursionDesired = 0x0100;
constexpr uint16_t kRefused = 5;
constexpr uint16_t kTypeA = 1;
constexpr uint16_t kClassInternet = 1;
constexpr uint16_t kPointerToQuestion = 0xC00C;
constexpr uint32_t kTtlSeconds = 600;
constexpr size_t kHeaderSize = 12;

}  // namespace

bool isInDomain(std::string_view host, const std::string& domain) {
  return ('.' + base::toLower(host)).ends_with('.' + domain);
}

DnsServer::DnsServer(std::string domain, uint16_t port)
    : domain_(std::move(domain)), socket_(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  auto* const raw = reinterpret_cast<sockaddr*>(&address);
  if (::bind(socket_.descriptor(), raw, size) != 0) {
    throw std::system_error(errno, std::generic_category(), "cannot open the DNS port");
  }
  ::getsockname(socket_.descriptor(), raw, &size);
  port_ = ntohs(address.sin_port);
  thread_ = std::jthread([this](const std::stop_token& stop) { serve(stop); });
}

DnsServer::~DnsServer() {
  thread_.request_stop();
  socket_.shutdown();
}

void DnsServer::serve(const std::stop_token& stop) const {
  while (!stop.stop_requested()) {
    char datagram[512];
    sockaddr_in sender{};
    socklen_t senderSize = sizeof sender;
    auto* const raw = reinterpret_cast<sockaddr*>(&sender);
    const ssize_t size =
        ::recvfrom(socket_.descriptor(), datagram, sizeof datagram, 0, raw, &senderSize);
    const std::string response = size > 0 ? respond({datagram, static_cast<size_t>(size)}) : "";
    if (response.empty()) continue;
    ::sendto(socket_.descriptor(), response.data(), response.size(), MSG_NOSIGNAL, raw, senderSize);
  }
}

std::string DnsServer::respond(std::string_view datagram) const {
  base::ByteReader reader(datagram);
  const auto identifier = reader.read<uint16_t>();
  const auto flags = reader.read<uint16_t>();
  if (flags & (kResponseFlag | kOpcodeBits) || reader.read<uint16_t>() != 1) return {};
  reader.skip(6);
  std::string host;
  for (std::string_view label; !(label = reader.takeCounted<uint8_t>()).empty();) {
    host.append(".").append(label);
  }
  const auto type = reader.read<uint16_t>();
  if (reader.read<uint16_t>() != kClassInternet) return {};

  const bool isOurs = isInDomain(host, domain_);
  const bool hasAddress = isOurs && type == kTypeA;
  base::ByteWriter response;
  response.write<uint16_t>(identifier)
      .write<uint16_t>(kResponseFlag | (flags & kRecursionDesired) |
                       (isOurs ? kAuthoritative : kRefused))
      .write<uint16_t>(1)
      .write<uint16_t>(hasAddress)
      .write<uint32_t>(0)
      .write(datagram.substr(kHeaderSize, datagram.size() - reader.left() - kHeaderSize));
  if (hasAddress) {
    response.write<uint16_t>(kPointerToQuestion)
        .write<uint16_t>(kTypeA)
        .write<uint16_t>(kClassInternet);
    response.write<uint32_t>(kTtlSeconds).write<uint16_t>(4).write<uint32_t>(INADDR_LOOPBACK);
  }
  return response.bytes();
}

}  // namespace service
