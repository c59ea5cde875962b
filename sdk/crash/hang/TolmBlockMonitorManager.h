#pragma once

#include <atomic>
#include <memory>

#include "base/Executor.h"

/// Notices when the main thread stays in one pass for longer than the strategy allows, and reports
/// each such hang once. On tolm::queue().
class TolmBlockMonitorManager {
 public:
  static const std::shared_ptr<TolmBlockMonitorManager>& sharedManager();

  /// Stops instead when the strategy has switched the monitor off.
  void start();
  void stop();

 private:
  void checkRunLoopTimeout();

  base::Delayed nextCheck_;
  /// A block is on its way through the main queue.
  std::atomic<bool> isAsking_ = false;
  /// Counted in checks, not by the clock: time in which the whole process stood still is no hang.
  int64_t unansweredMs_ = 0;
  bool isReported_ = false;
};
