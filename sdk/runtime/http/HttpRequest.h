#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "base/Clock.h"
#include "sdk/runtime/http/CDataWriter.h"
#include "sdk/runtime/http/HttpUrl.h"

namespace runtime {

/// The text fields of a multipart form and the head of its file part.
struct HttpForm {
  std::string boundary;
  std::string preamble;
};

/// One request as the client hands it to its worker, with the settings that hold for it.
struct HttpRequest {
  HttpUrl url;
  bool post = false;

  /// In place of the head that would be made.
  std::string rawHead;
  std::string body;
  std::filesystem::path upload;  // instead of the body
  uint64_t uploadOffset = 0;
  std::optional<HttpForm> form;

  std::filesystem::path download;  // empty for memory
  bool resume = false;
  std::optional<int64_t> modifiedSince;

  /// Values in place of the usual ones, by lower-case name: "accept", "user-agent", "pragma".
  std::map<std::string, std::string> overrides;
  /// Header lines of the caller.
  std::string headers;

  base::Millis connectTimeout{5000};
  base::Millis receiveTimeout{60'000};
  uint32_t tries = 3;
  /// Or only until all of it is sent: the server may have acted on it.
  bool mayRepeat = true;
  bool useProxy = false;
  bool gbk = false;
  std::string bindAddress;
  uint16_t bindPort = 0;
  int maxSegment = 0;
  /// 0 leaves it to the system.
  base::Millis acknowledgeTimeout{0};
  size_t largestBuffer = CDataWriter::kMostInMemory;
  int events = 0;
  uint64_t logId = 0;

  /// The request up to its body, for a body of the length of which some has been sent, and an
  /// response of which some is held.
  std::string head(uint64_t bodyLength, uint64_t sent, uint64_t held) const;
  /// What follows the body.
  std::string tail() const;
};

}  // namespace runtime
