#include "app/services/backup/reminders/ZVLocalNotificationCenter.h"

#include "app/common/LogModules.h"
#include "platform/foundation/Log.h"

using platform::LocalNotification;
using platform::LocalNotifications;

namespace {

const QString kTypeKey = QStringLiteral("__NotificationType");
const QString kTagKey = QStringLiteral("__NotificationTag");

auto matching(ZVReminder type, ZVLocalNotificationCenter::Tag tag) {
  return [=](const LocalNotification& each) {
    return each.userInfo.contains(kTypeKey) &&
           ZVLocalNotificationCenter::localNotificationTpye(each) == type &&
           (!tag || each.userInfo[kTagKey].toULongLong() == *tag);
  };
}

}  // namespace

void ZVLocalNotificationCenter::scheduleLocalNotificationType(ZVReminder type,
                                                              const QString& message,
                                                              const QDateTime& date, uint64_t tag) {
  const auto number = static_cast<qlonglong>(type);
  platform::logInfo(
      kModuleNone,
      QString("Schedule a local notification: tye(%1) message:%2 date:%3 tag:%4")
          .arg(QString::number(number), message, date.toString(Qt::ISODate), QString::number(tag)));
  LocalNotifications::shared()->schedule(
      {.fireDate = date,
       .alertBody = message,
       .alertAction = "确定",
       .userInfo = {{kTypeKey, number}, {kTagKey, static_cast<qlonglong>(tag)}}});
}

void ZVLocalNotificationCenter::cancelLocalNotificationType(ZVReminder type, Tag tag) {
  LocalNotifications::shared()->cancel(matching(type, tag));
}

std::optional<LocalNotification> ZVLocalNotificationCenter::localNotificationOfTpye(ZVReminder type,
                                                                                    Tag tag) {
  const LocalNotifications::List& scheduled = LocalNotifications::shared()->scheduled();
  const auto found = std::ranges::find_if(scheduled, matching(type, tag));
  return found != scheduled.end() ? std::optional(*found) : std::nullopt;
}

ZVReminder ZVLocalNotificationCenter::localNotificationTpye(const LocalNotification& notification) {
  return ZVReminder{notification.userInfo[kTypeKey].toULongLong()};
}
