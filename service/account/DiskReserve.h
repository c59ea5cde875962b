#pragma once

#include <filesystem>

namespace service {

/// Space for the hour when the disk is full: without any, nothing could be deleted to make room,
/// and the next start would fail. One thread at a time.
class DiskReserve {
 public:
  explicit DiskReserve(std::filesystem::path file);

  /// Takes the space while there is plenty, and gives it back to the disk when that is nearly full.
  void adapt();

 private:
  const std::filesystem::path file_;
  bool isHeld_ = false;
};

}  // namespace service
