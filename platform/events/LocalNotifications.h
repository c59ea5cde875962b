#pragma once

#include <QDateTime>
#include <QVariantMap>
#include <vector>

#include "platform/foundation/queues/Timer.h"

namespace platform {

/// Posted on main when LocalNotifications::delivered() has changed.
inline const QString kLocalNotificationsChanged = QStringLiteral("LocalNotificationsChanged");

struct LocalNotification {
  QDateTime fireDate;
  QString alertBody;
  /// The title of the button that opens it.
  QString alertAction;
  /// Values of a property list.
  QVariantMap userInfo;
};

/// The notifications that the program has asked the phone to show at some time. They are kept on
/// the disk, so one whose time passed between two runs comes at the next start. An active program
/// is told of it instead of the person. On the main thread.
class LocalNotifications {
 public:
  using List = std::vector<LocalNotification>;

  static const std::shared_ptr<LocalNotifications>& shared();
  LocalNotifications();

  /// One that is due already is delivered in the next pass of the main queue.
  void schedule(LocalNotification notification);
  void cancel(const std::function<bool(const LocalNotification&)>& matches);
  /// Those still to come, in the order in which they were scheduled.
  const List& scheduled() const { return scheduled_; }

  /// Those that the phone shows to the person, the oldest first.
  const List& delivered() const { return delivered_; }
  /// The person taps one of them, or wipes it away.
  void open(size_t index);
  void dismiss(size_t index);

  /// Also runs by itself, once anything has been scheduled or the program is launched.
  void deliverDue();

 private:
  void store() const;
  void planDelivery();

  List scheduled_;
  List delivered_;
  Timer timer_;
};

}  // namespace platform
