#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"

/// Decides when a user who is not looking at the app is reminded: of photos that are not backed up,
/// of the app itself, of a finished backup and of space that could be freed. On the main thread.
class ZVLocalPushManager {
 public:
  /// Once at start: from then on backed-up items are counted.
  static void registeNotifications();
  static void enterForeGround();
  static void enterBackGround();

  // Each schedules its reminder only when that is due.
  /// Waits for the filter when that has not finished.
  static void showUnbackupPush();
  /// Batches that end within the merge time add up to one notice at its end.
  static void showBackupOkNotification(uint64_t count);
  static void showCleanSpacePush();

  static void scheduleInactivePushNotification();
  static void cancelInactivePushNotification();

  /// "1.5M"; below a mebibyte "512B".
  static QString formatFileSize(int64_t bytes);

 private:
  void backupFininshedNotification(const platform::Notification& note);

  /// Since the last notice, or the last return to the foreground.
  uint64_t backedUpCount_ = 0;
  platform::DelayedCalls calls_;
  platform::Observer observer_;
};
