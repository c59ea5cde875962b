#include "service/webnet/DnsAnswers.h"

#include <netinet/in.h>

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

std::string answerDns(std::string_view query, const std::string& domain) {
  base::ByteReader reader(query);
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

  const bool isOurs = isInDomain(host, domain);
  const bool hasAddress = isOurs && type == kTypeA;
  base::ByteWriter response;
  response.write<uint16_t>(identifier)
      .write<uint16_t>(kResponseFlag | (flags & kRecursionDesired) |
                       (isOurs ? kAuthoritative : kRefused))
      .write<uint16_t>(1)
      .write<uint16_t>(hasAddress)
      .write<uint32_t>(0)
      .write(query.substr(kHeaderSize, query.size() - reader.left() - kHeaderSize));
  if (hasAddress) {
    response.write<uint16_t>(kPointerToQuestion)
        .write<uint16_t>(kTypeA)
        .write<uint16_t>(kClassInternet);
    response.write<uint32_t>(kTtlSeconds).write<uint16_t>(4).write<uint32_t>(INADDR_LOOPBACK);
  }
  return response.bytes();
}

}  // namespace service
