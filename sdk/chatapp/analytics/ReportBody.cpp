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

}  // namespace yelk
