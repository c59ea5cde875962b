#pragma once

#include <chrono>
#include <mutex>

namespace tolm {

/// True on the thread that handles a crash.
inline thread_local bool isHandlingCrash = false;

/// The crashed thread never releases what it holds, so the thread that handles the crash waits a
/// moment and then goes on without the lock. For all others it is a recursive mutex.
class CrashSafeMutex {
 public:
  void lock() {
    if (!isHandlingCrash) return mutex_.lock();
    if (bypassed_ > 0 || !mutex_.try_lock_for(std::chrono::milliseconds(200))) ++bypassed_;
  }
  void unlock() {
    if (isHandlingCrash && bypassed_ > 0) {
      --bypassed_;
    } else {
      mutex_.unlock();
    }
  }

 private:
  std::recursive_timed_mutex mutex_;
  int bypassed_ = 0;  // touched by the handling thread only
};

}  // namespace tolm
