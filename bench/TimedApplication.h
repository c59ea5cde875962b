#pragma once

#include <time.h>

#include <QEvent>
#include <algorithm>
#include <atomic>

inline double clockMilliseconds(clockid_t clock) {
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

/// Finds the longest event of the main thread: by the clock, and by that thread's processor time,
/// which a busy machine does not stretch.
template <class Application>
class TimedApplication final : public Application {
 public:
  using Application::Application;

  bool notify(QObject* receiver, QEvent* event) override {
    if (isInside_) return Application::notify(receiver, event);
    isInside_ = true;
    const double begin = clockMilliseconds(CLOCK_MONOTONIC);
    const double cpuBegin = clockMilliseconds(CLOCK_THREAD_CPUTIME_ID);
    const bool handled = Application::notify(receiver, event);
    longest = std::max<double>(longest, clockMilliseconds(CLOCK_MONOTONIC) - begin);
    longestCpu =
        std::max<double>(longestCpu, clockMilliseconds(CLOCK_THREAD_CPUTIME_ID) - cpuBegin);
    isInside_ = false;
    return handled;
  }

  static inline std::atomic<double> longest = 0;
  static inline std::atomic<double> longestCpu = 0;

 private:
  bool isInside_ = false;
};
