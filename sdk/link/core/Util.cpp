#include "sdk/link/core/Util.h"

#include "base/Bytes.h"
#include "base/Format.h"
#include "base/Text.h"
#include "sdk/runtime/XpSystem.h"

namespace Util {

int64_t str2Int(const std::string& text) {
  return xp_strtoll(text);
}

std::string Int2ip(int32_t address) {
  const auto bits = static_cast<uint32_t>(address);
  return base::format("%u.%u.%u.%u", bits >> 24, bits >> 16 & 0xFF, bits >> 8 & 0xFF, bits & 0xFF);
}

int32_t ip2Int(const std::string& text) {
  uint32_t address = 0;
  const auto octets = base::split(text, '.');
  for (size_t i = 0; i < 4; ++i) {
    const int64_t octet = i < octets.size() ? str2Int(std::string(octets[i])) : 0;
    address = address << 8 | static_cast<uint8_t>(octet);
  }
  return static_cast<int32_t>(address);
}

std::string UrlEncode(std::string_view text) {
  std::string encoded;
  for (const std::string_view part : base::split(text, ' ')) {
    if (part.data() != text.data()) encoded += '+';
    encoded += base::percentEncode(part);
  }
  return encoded;
}

}  // namespace Util

bool ParseUrl(std::string_view url, std::string& host, uint16_t& port) {
  const size_t slashes = url.find("//");
  if (slashes == std::string_view::npos) return false;
  std::string_view authority = url.substr(slashes + 2);
  authority = authority.substr(0, authority.find('/'));
  if (authority.empty()) return false;

  const size_t colon = authority.find(':');
  host = authority.substr(0, colon);
  port = colon == std::string_view::npos
             ? 80
             : static_cast<uint16_t>(Util::str2Int(std::string(authority.substr(colon + 1))));
  return true;
}

uint32_t SuperFastHash(std::string_view bytes) {
  if (bytes.empty()) return 0;
  const auto pair = [](const char* at) -> uint32_t {
    return base::ByteReader::numberAt<uint16_t>(at, base::ByteOrder::little);
  };
  // Single bytes count as signed.
  const auto single = [](char byte) { return static_cast<uint32_t>(static_cast<int8_t>(byte)); };

  auto hash = static_cast<uint32_t>(bytes.size());
  const char* at = bytes.data();
  for (size_t groups = bytes.size() / 4; groups > 0; --groups, at += 4) {
    hash += pair(at);
    hash = hash << 16 ^ (pair(at + 2) << 11 ^ hash);
    hash += hash >> 11;
  }
  switch (bytes.size() % 4) {
    case 3:
      hash += pair(at);
      hash ^= hash << 16;
      hash ^= single(at[2]) << 18;
      hash += hash >> 11;
      break;
    case 2:
      hash += pair(at);
      hash ^= hash << 11;
      hash += hash >> 17;
      break;
    case 1:
      hash += single(at[0]);
      hash ^= hash << 10;
      hash += hash >> 1;
      break;
  }
  hash ^= hash << 3;
  hash += hash >> 5;
  hash ^= hash << 2;
  hash += hash >> 15;
  hash ^= hash << 10;
  return hash;
}
