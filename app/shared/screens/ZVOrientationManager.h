#pragma once

#include <QString>
#include <memory>

#include "platform/foundation/NotificationCenter.h"

/// Posted on main, later, without object and user info.
inline const QString kZVOrientationChangedNotification =
    QStringLiteral("__kZVOrientationChangedNotification__");

/// Follows how a pad is held. There is none on a phone. On the main thread.
class ZVOrientationManager {
 public:
  /// Null on a phone.
  static std::shared_ptr<ZVOrientationManager> sharedInstance();
  ZVOrientationManager();

  /// 0 unknown, 1 upright, 2 upside down, 3 and 4 on a side.
  int currentOrientation() const { return currentOrientation_; }

 private:
  void orientationChanged();

  int currentOrientation_ = 0;
  platform::Observer observer_;
};
