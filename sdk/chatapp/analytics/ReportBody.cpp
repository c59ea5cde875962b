#include "sdk/chatapp/analytics/ReportBody.h"

#include <QtEndian>

#include "base/Inflate.h"
#include "platform/ciphers/Ciphers.h"

namespace yelk {
namespace {

constexpr size_t kShortestCompressed = 256;
constexpr size_t kLengthBytes = 4;

}  // namespace

std::optional<ReportBody> encodeReport(std::string_view json, std::string_view key) {
  if (key.empty()) return std::nullopt;
  const bool compresses = json.size() >= kShortestCompressed;
  std::string plain(compresses ? std::string_view() : json);
  if (compresses) {
    plain.resize(kLengthBytes);
    qToBigEndian(static_cast<uint32_t>(json.size()), plain.data());
    plain += base::deflate(json, base::Packing::gzip);
  }
  auto bytes = platform::rc4(key, plain);
  if (!bytes) return std::nullopt;
  return ReportBody{compresses ? "rc4,gzip" : "rc4", std::move(*bytes)};
}

std::optional<std::string> decodeReport(const ReportBody& body, std::string_view key, size_t cap) {
  auto plain = platform::rc4(key, body.bytes);
  if (!plain || body.encoding == "rc4") return plain;
  if (body.encoding != "rc4,gzip" || plain->size() < kLengthBytes) return std::nullopt;
  auto json = base::inflate(std::string_view(*plain).substr(kLengthBytes), cap);
  if (!json || json->size() != qFromBigEndian<uint32_t>(plain->data())) return std::nullopt;
  return json;
}

}  // namespace yelk
