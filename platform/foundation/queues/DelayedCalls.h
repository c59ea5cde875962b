#pragma once

#include <functional>
#include <map>
#include <string>

#include "platform/foundation/queues/Timer.h"

namespace platform {

/// Steps that an object has planned for later, on the main thread. Make it a member: what has not
/// run when the owner goes never runs.
///
///   calls_.later("hide", 3, [this] { hide(); });
///   calls_.cancel("hide");
class DelayedCalls {
 public:
  /// 0 seconds mean the next pass of the main queue, never inline. The same step can be planned
  /// more than once.
  void later(const std::string& step, double seconds, std::function<void()> call);
  /// All that are planned of the step.
  void cancel(const std::string& step) { calls_.erase(step); }
  void cancelAll() { calls_.clear(); }
  bool isPlanned(const std::string& step) const { return calls_.contains(step); }

 private:
  std::multimap<std::string, Timer> calls_;
};

}  // namespace platform
