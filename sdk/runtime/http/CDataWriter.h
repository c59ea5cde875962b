#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"
#include "sdk/runtime/http/CHttpSpeedCalc.h"

/// Collects the body of a response, in memory or behind what a file already holds.
class CDataWriter {
 public:
  /// More than this is not kept in memory, unless told otherwise.
  static constexpr size_t kMostInMemory = 102'400'000;

  /// Into memory.
  explicit CDataWriter(size_t mostInMemory = kMostInMemory) : mostInMemory_(mostInMemory) {}
  static std::optional<CDataWriter> OpenFile(const std::filesystem::path& path);

  bool Write(std::string_view bytes);
  /// Hands what is still in memory to the file.
  bool Flush();
  /// Empties the file or the memory.
  bool SetLength0();
  bool IsFile() const { return file_.has_value(); }
  /// With what the file held before.
  uint64_t GetLength() const { return length_; }
  /// The body, when it is kept in memory.
  std::string TakeBuffer() { return file_ ? std::string() : std::move(bytes_); }
  CHttpSpeedCalc::Speed GetSpeed() { return speed_.GetTransferSpeed(); }

 private:
  bool WriteToMemory(std::string_view bytes);
  bool WriteToFile(std::string_view bytes);

  size_t mostInMemory_;
  std::optional<base::File> file_;
  std::string bytes_;  // the body, or what waits to go to the file
  uint64_t length_ = 0;
  CHttpSpeedCalc speed_;
};
