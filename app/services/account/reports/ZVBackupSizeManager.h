#pragma once

#include <cstdint>

/// The bytes of the pictures that the current user has transferred, for the reminder to free space.
/// There is no copy beside the stored total, so nothing of it outlives a logout. Any thread.
class ZVBackupSizeManager {
 public:
  static int64_t uploadImageSize();
  static void addUploadImageSize(int64_t bytes);
  static void addUploadImageSize(int64_t bytes, int64_t uin);
  static void cleanUploadImageSize();
};

using UMBackupSizeManager = ZVBackupSizeManager;
