#pragma once

#include <QString>
#include <vector>

/// When the reminders are due, as the server's configuration says; what it leaves out has a
/// default. A value, read on any thread.
struct ReminderRules {
  static ReminderRules current();
  /// From the server's texts, whose fields are separated by "|".
  ReminderRules(const QString& unbackupPushConfig, const QString& cleanPushConfig,
                const QString& unbackupPushAwakeTime);

  /// Whether so many backed-up bytes are worth a reminder. Free space is -1 when it is not known.
  bool isWorthCleaning(int64_t backedUpBytes, int64_t freeBytes) const;

  int64_t unbackupPushIntervalDay;
  int64_t unbackupPhotosAlertCount;
  /// So many photos within so many days are a reason, too.
  int64_t newUnbackupDay;
  int64_t newUnbackupPhotosCount;

  int64_t cleanupPushIntervalDay;
  // In bytes.
  int64_t cleanAlertSize;
  int64_t lessSpaceSize;
  int64_t lessSpaceCleanAlertSize;

  /// The days from each inactivity reminder to the next.
  std::vector<int64_t> unuseAlertInterval;
};
