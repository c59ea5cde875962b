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
  /// False, and not locked, when a thread has kept it for all that time: it may be waiting for this
  /// one.
  bool lock(std::optional<base::Millis> limit = std::nullopt);
  void unlock();
  bool isHeldHere() const { return owner_ == std::this_thread::get_id(); }
  /// For the thread that holds it.
  bool isHeldOnce() const { return depth_ == 1; }

 private:
  std::atomic<std::thread::id> owner_;
  /// How often it has been given back.
  std::atomic<uint64_t> turns_ = 0;
  std::atomic<bool> isWanted_ = false;
  int depth_ = 0;
};

}  // namespace patch
