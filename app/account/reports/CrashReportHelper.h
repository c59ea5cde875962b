#pragma once

#include <QString>
#include <memory>
#include <mutex>

#include "base/Process.h"
#include "sdk/crash/CrashSafeMutex.h"

/// The trail of the screens shown since the start, "|First|Second", for crash reports and feedback.
/// Any thread, also the one that handles a crash.
class CrashReportHelper {
 public:
  static const std::shared_ptr<CrashReportHelper>& shareInstance() {
    return base::shared<CrashReportHelper>();
  }

  /// Appends the name.
  void setControllerName(const QString& name) {
    const std::lock_guard lock(mutex_);
    trail_ += '|' + name;
  }
  QString attachLog() const {
    const std::lock_guard lock(mutex_);
    return trail_;
  }
  bool hasAttachLog() const { return !attachLog().isEmpty(); }

 private:
  mutable tolm::CrashSafeMutex mutex_;
  QString trail_;
};
