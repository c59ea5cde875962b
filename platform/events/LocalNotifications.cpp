#include "platform/events/LocalNotifications.h"

#include "base/Log.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/foundation/text/Dates.h"

namespace platform {
namespace {

/// Timers neither follow the wall clock nor count the time that the machine sleeps.
constexpr double kLongestWaitSeconds = 600;

/// Beside the app's home: they are the phone's.
QString storePath() {
  return rootFolder() + "/local-notifications.plist";
}

}  // namespace

const std::shared_ptr<LocalNotifications>& LocalNotifications::shared() {
  return base::shared<LocalNotifications>();
}

LocalNotifications::LocalNotifications() {
  const auto bytes = files::read(storePath());
  if (!bytes) return;
  for (const QVariant& entry : PropertyList::read(*bytes).toList()) {
    const QVariantMap fields = entry.toMap();
    scheduled_.push_back({fields["fireDate"].toDateTime(), fields["alertBody"].toString(),
                          fields["alertAction"].toString(), fields["userInfo"].toMap()});
  }
}

void LocalNotifications::schedule(LocalNotification notification) {
  scheduled_.push_back(std::move(notification));
  store();
  planDelivery();
}

void LocalNotifications::cancel(const std::function<bool(const LocalNotification&)>& matches) {
  if (std::erase_if(scheduled_, matches) == 0) return;
  store();
  planDelivery();
}

void LocalNotifications::open(size_t index) {
  if (index >= delivered_.size()) return;
  const LocalNotification notification = delivered_[index];
  dismiss(index);
  Application::shared()->receiveLocalNotification(notification);
}

void LocalNotifications::dismiss(size_t index) {
  if (index >= delivered_.size()) return;
  delivered_.erase(delivered_.begin() + static_cast<ptrdiff_t>(index));
  NotificationCenter::shared()->post(kLocalNotificationsChanged);
}

void LocalNotifications::deliverDue() {
  const auto isDue = [time = now()](const LocalNotification& each) {
    return each.fireDate <= time;
  };
  List due;
  std::ranges::copy_if(scheduled_, std::back_inserter(due), isDue);
  cancel(isDue);
  planDelivery();
  for (const LocalNotification& notification : due) {
    if (Application::shared()->state() == Application::State::active) {
      Application::shared()->receiveLocalNotification(notification);
    } else {
      delivered_.push_back(notification);
      NotificationCenter::shared()->post(kLocalNotificationsChanged);
    }
  }
}

void LocalNotifications::planDelivery() {
  if (scheduled_.empty()) return timer_.cancel();
  const QDateTime next =
      std::ranges::min(scheduled_, std::less(), &LocalNotification::fireDate).fireDate;
  const double seconds = static_cast<double>(now().msecsTo(next)) / 1000;
  timer_.once(std::clamp(seconds, 0.0, kLongestWaitSeconds), [this] { deliverDue(); });
}

void LocalNotifications::store() const {
  QVariantList entries;
  for (const LocalNotification& each : scheduled_) {
    entries << QVariantMap{{"fireDate", each.fireDate},
                           {"alertBody", each.alertBody.isNull() ? "" : each.alertBody},
                           {"alertAction", each.alertAction.isNull() ? "" : each.alertAction},
                           {"userInfo", each.userInfo}};
  }
  const QByteArray bytes = PropertyList::write(entries);
  if (bytes.isNull() || !files::replace(storePath(), bytes)) {
    base::logWarning("events", "cannot store the local notifications");
  }
}

}  // namespace platform
