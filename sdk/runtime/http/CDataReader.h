#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"
#include "sdk/runtime/http/CHttpSpeedCalc.h"

/// The body of a request, from memory or a file, and how much of it has been sent.
class CDataReader {
 public:
  CDataReader() = default;
  explicit CDataReader(std::string bytes) : length_(bytes.size()), window_(std::move(bytes)) {}
  /// nullopt when the file cannot be read or is empty.
  static std::optional<CDataReader> OpenFile(const std::filesystem::path& path);

  uint64_t GetLength() const { return length_; }
  uint64_t GetSentLen() const { return sent_; }
  bool IsAllSent() const { return sent_ == length_; }

  /// The next piece to send; empty when the file has become unreadable or shorter.
  std::string_view GetBuf();
  /// So much of it has been sent. False beyond the end.
  bool MoveSendPos(uint64_t bytes);
  /// Starts again from the first byte, or from a later one.
  void Reset(uint64_t position = 0);
  CHttpSpeedCalc::Speed GetSpeed() { return speed_.GetTransferSpeed(); }

 private:
  uint64_t length_ = 0;
  uint64_t sent_ = 0;
  std::optional<base::File> file_;
  /// The whole body, or the part of the file that begins at windowStart_.
  std::string window_;
  uint64_t windowStart_ = 0;
  CHttpSpeedCalc speed_;
};
