#pragma once

#include <memory>

#include "base/Process.h"
#include "platform/foundation/NotificationCenter.h"

namespace platform {

/// Posted on main for each finger on the sensor. User info "matches": it is an enrolled one.
inline const QString kFingerprintRead = QStringLiteral("FingerprintRead");

/// The phone's fingerprint sensor: the window's menu and the tests lay fingers on it. On the main
/// thread.
class FingerprintSensor {
 public:
  enum class Finger { enrolled, unknown };

  static FingerprintSensor& shared() { return *base::shared<FingerprintSensor>(); }

  /// False also stands for a phone without a sensor.
  bool hasEnrolledFinger() const { return hasEnrolledFinger_; }
  void setHasEnrolledFinger(bool has) { hasEnrolledFinger_ = has; }

  void touch(Finger finger) const {
    const bool matches = hasEnrolledFinger_ && finger == Finger::enrolled;
    NotificationCenter::shared()->post(kFingerprintRead, {}, QVariantMap{{"matches", matches}});
  }

 private:
  bool hasEnrolledFinger_ = true;
};

}  // namespace platform
