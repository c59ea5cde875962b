#pragma once

#include <QString>
#include <memory>
#include <mutex>

#include "base/Process.h"
#include "sdk/crash/CrashSafeMutex.h"

/// The trail of the screens shown last, "|First|Second", for crash reports and feedback. Any
/// thread, also the one that handles a crash.
class CrashReportHelper {
 public:
  /// A crash report takes no more of its beginning, and has to tell what came right before.
  static constexpr qsizetype kMostLetters = 10'240;

  static const std::shared_ptr<CrashReportHelper>& shareInstance() {
    return base::shared<CrashReportHelper>();
  }

  /// Appends the name. The oldest ones go.
  void setControllerName(const QString& name) {
    const std::lock_guard lock(mutex_);
    trail_ += '|' + name;
    const qsizetype surplus = trail_.size() - kMostLetters;
    if (surplus > 0) trail_.remove(0, trail_.indexOf('|', surplus));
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
