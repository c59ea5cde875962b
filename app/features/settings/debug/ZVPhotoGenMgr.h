#pragma once

#include <cstdint>

/// Fills the phone's album with random pictures, to try the backup with many. Any thread.
class ZVPhotoGenMgr {
 public:
  /// In the background, each after the one before is saved. Makes at least one.
  static void startGenPhoto(int64_t count);
};
