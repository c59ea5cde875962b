#pragma once

#include <QEvent>
#include <algorithm>
#include <atomic>

#include "bench/Measure.h"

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
    const double cpuBegin = threadMilliseconds();
    const bool handled = Application::notify(receiver, event);
    longest = std::max<double>(longest, clockMilliseconds(CLOCK_MONOTONIC) - begin);
    longestCpu = std::max<double>(longestCpu, threadMilliseconds() - cpuBegin);
    isInside_ = false;
    return handled;
  }

  static inline std::atomic<double> longest = 0;
  static inline std::atomic<double> longestCpu = 0;

 private:
  bool isInside_ = false;
};
