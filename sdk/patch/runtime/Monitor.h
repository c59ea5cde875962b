#pragma once

#include <atomic>
#include <optional>
#include <thread>

#include "base/Clock.h"

namespace patch {

/// A recursive lock that waits with base::wait, so that a simulation goes on while a script sleeps
/// under it. Any thread.
class Monitor {
 public:
  /// False, and not locked, when another thread has held it for all that time: it may be waiting
  /// for this one.
  bool lock(std::optional<base::Millis> limit = std::nullopt);
  void unlock();
  bool isHeldHere() const { return owner_ == std::this_thread::get_id(); }
  /// For the thread that holds it.
  bool isHeldOnce() const { return depth_ == 1; }

 private:
  std::atomic<std::thread::id> owner_;
  std::atomic<bool> isWanted_ = false;
  int depth_ = 0;
};

}  // namespace patch
