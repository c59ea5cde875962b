#pragma once

#include <atomic>
#include <memory>

#include "base/Executor.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/crash/wire/Packages.h"

/// Switches crash capture on and off as the app and the server's strategy say, and makes the usage
/// summaries. The two switches are for any thread and act at once; all else is on tolm::queue().
class TolmCrashModule {
 public:
  static const std::shared_ptr<TolmCrashModule>& sharedInstance();

  /// The app's own wish. No strategy switches on what the app has switched off.
  void setUserEnabled(bool enabled);
  bool isEnabled() const { return isEnabled_; }

  /// Once, after the app has enabled the module.
  void start();
  /// Adopts and stores the strategy, if the response carries one, and obeys it.
  void processStrategy(const tolm::ResponsePkg& response);
  void insertUserChangeSm();
  void checkAndUploadUserInfo();

 private:
  void enableModule();
  void disableModule();
  void checkAndEnable();
  /// Brings timers and the hang monitor in line with the switch.
  void followSwitch();
  void applyValues(const tolm::TextMap& values);
  void appResumed();
  void appEnterBackground();
  void initDailySummaryInfoTimer();
  void saveSummary(tolm::SummaryInfo::StartType type, int64_t time);

  std::mutex switching_;
  std::atomic<bool> userEnabled_ = false;
  std::atomic<bool> isEnabled_ = false;
  bool isStarted_ = false;
  base::Delayed dailyTimer_;
  base::Delayed monitorStart_;
  platform::Observer observer_;
};
