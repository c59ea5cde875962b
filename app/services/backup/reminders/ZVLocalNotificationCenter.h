#pragma once

#include <optional>

#include "platform/events/LocalNotifications.h"

/// The numbers travel in the notifications' user info.
enum class ZVReminder : uint64_t {
  none = 0,
  manyUnbackup = 1,
  manyNewUnbackup = 2,
  cleanSpace = 3,
  inactive = 5,
  backupOk = 6,
};

/// Schedules, finds and cancels local notifications by a type and a tag. Without a tag, every one
/// of the type is meant. On the main thread.
class ZVLocalNotificationCenter {
 public:
  using Tag = std::optional<uint64_t>;

  static void scheduleLocalNotificationType(ZVReminder type, const QString& message,
                                            const QDateTime& date, uint64_t tag = 0);
  static void cancelLocalNotificationType(ZVReminder type, Tag tag = {});
  /// The first that is scheduled and not yet delivered.
  static std::optional<platform::LocalNotification> localNotificationOfTpye(ZVReminder type,
                                                                            Tag tag = {});
  static bool isExistLocalNotificationOfTpye(ZVReminder type) {
    return localNotificationOfTpye(type).has_value();
  }
  static ZVReminder localNotificationTpye(const platform::LocalNotification& notification);
};
