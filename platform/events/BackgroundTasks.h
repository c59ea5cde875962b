#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "base/Executor.h"

namespace platform {

/// Work that asks to go on after the program has left the front. Nothing is really suspended here,
/// but the time runs out as on a phone: counted from the moment when the program is in the
/// background. Any thread.
class BackgroundTasks {
 public:
  static constexpr int kInvalid = 0;

  /// `expired` runs on main when the time is over; after that the task has ended. kInvalid when
  /// none are granted.
  int begin(std::function<void()> expired);
  /// Harmless for a task that has ended.
  void end(int task);

  /// For tasks that begin later. 0 grants none.
  void setLimit(double seconds);

  /// Called by the application.
  void setInBackground(bool inBackground);

 private:
  struct Task {
    std::function<void()> expired;
    base::Delayed expiry;
  };
  void plan(int number, Task& task);
  void expire(int number);

  std::mutex mutex_;
  std::map<int, Task> tasks_;
  int lastNumber_ = 0;
  double limit_ = 180;
  bool inBackground_ = false;
};

}  // namespace platform
