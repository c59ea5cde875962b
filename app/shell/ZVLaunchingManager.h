#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "base/Clock.h"
#include "platform/foundation/queues/DelayedCalls.h"

/// Knows how far this launch has come, and guards against crash loops: each start raises a stored
/// counter, which is cleared once the main screen has been up for a while. On the main thread.
class ZVLaunchingManager {
 public:
  /// The first call takes the launch time.
  static const std::shared_ptr<ZVLaunchingManager>& sharedInstance();

  int64_t millisecondsSinceLaunch() const;
  /// The main screen has appeared since the login scene was last entered. Any thread.
  bool mainVcDidshow() const { return mainVcDidshow_; }

  /// After three starts in a row that ended early, the user is offered a reset first. The
  /// continuation is called once.
  void showResetPageIfNeeded(const std::function<void()>& continuation);
  static bool shouldShowResetPage();
  void addCrashCounting();
  void subCrashCounting();
  static void resetCrashCounting();

  void loginVcWillAppear();
  void mainVcWillAppear();
  /// Only the first call after a sign-in counts.
  void mainVcDidAppear();
  void appWillResignActive();

 private:
  void resetApp(const std::function<void()>& continuation);
  void setSafeguardOff();

  const int64_t launchTimeUs_ = base::clock().monotonicUs();
  std::atomic<bool> mainVcDidshow_ = false;
  bool safeguardOff_ = false;
  bool isCounted_ = false;
  platform::DelayedCalls calls_;
};
