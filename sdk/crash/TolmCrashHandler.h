#pragma once

#include <atomic>
#include <memory>

#include "sdk/crash/capture/TolmCrashData.h"
#include "sdk/crash/store/TolmExpObj.h"

/// Called while a report is made, after it was first stored: the app's last chance to attach its
/// log. After a crash it runs on the reporter's thread while the crashed one holds whatever it
/// held, so it must take no lock of the app.
inline std::atomic<int (*)()> exp_call_back_func = nullptr;

/// Turns a fatal signal or a caught error into a stored report. Any thread.
class TolmCrashHandler {
 public:
  static const std::shared_ptr<TolmCrashHandler>& sharedInstance();
  /// A simulated program shares its signals and threads with all others: it gets no handlers.
  static bool canCapture();

  void installHandler();
  void uninstallHandler();

  /// False when nothing was stored.
  bool crashHapped(TolmCapture capture);

  /// Repeats of a crash are counted in its first report and sent the next day.
  bool isExpMergeUpload() const;
  void setExpMergeStrategy(bool merge) { serverMerges_ = merge; }
  /// Wins over the server.
  void setExpMergeUpload(bool merge) { appMerges_ = std::optional(merge); }

  void setImageFilter(const QStringList& included, const QStringList& excluded);

 private:
  /// A crash without a stack always passes.
  bool passesImageFilter(const TolmCapture& capture) const;
  /// The report as it was stored, which may be an earlier one of the same crash.
  std::optional<TolmExpObj> persistCrashToFile(TolmExpObj crash) const;

  std::atomic<bool> serverMerges_ = false;
  std::atomic<std::optional<bool>> appMerges_;
  mutable tolm::CrashSafeMutex mutex_;
  QStringList includedImages_;
  QStringList excludedImages_;
};
