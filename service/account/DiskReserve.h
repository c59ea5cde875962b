#pragma once

#include <filesystem>

namespace service {

/// Space for the hour when the disk is full: without any, nothing could be deleted to make room,
/// and the next start would fail. One thread at a time.
class DiskReserve {
 public:
  /// Takes the space while there is plenty.
  explicit DiskReserve(std::filesystem::path file);

  /// Gives it back to the disk when that is nearly full.
  void releaseWhenFull();

 private:
  const std::filesystem::path file_;
  bool isHeld_;
};

}  // namespace service
