#pragma once

#include <chrono>
#include <cstdint>

namespace base {

using Millis = std::chrono::milliseconds;
using namespace std::chrono_literals;

/// The time of the program that asks. Wall time may jump when somebody sets the clock; measure
/// speeds, time-outs and progress with the monotonic one. Any thread.
class Clock {
 public:
  virtual ~Clock() = default;

  /// Milliseconds since 1970, UTC.
  virtual int64_t wallMs() const = 0;
  /// Microseconds that only ever grow.
  virtual int64_t monotonicUs() const = 0;

  int64_t wallSeconds() const { return wallMs() / 1000; }
  int64_t monotonicMs() const { return monotonicUs() / 1000; }
};

/// The clock of the running program: the machine's, or a simulation's.
const Clock& clock();

}  // namespace base
