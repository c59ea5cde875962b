#pragma once

#include <optional>
#include <string>

/// The body of a report: JSON, from 256 bytes on as its length and gzip, and all of it under RC4.
/// Every phone has the key, so only TLS keeps a report private. Any thread.
namespace yelk {

struct ReportBody {
  /// The value of "Content-Encoding".
  std::string encoding;
  std::string bytes;
};

/// None without a key.
std::optional<ReportBody> encodeReport(std::string_view json, std::string_view key);

}  // namespace yelk
