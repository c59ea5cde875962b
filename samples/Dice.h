#pragma once

#include <random>

namespace samples {

/// Seeded random numbers. Not base::random(): a sample must be the same on every machine.
class Dice {
 public:
  explicit Dice(uint64_t seed) : engine_(seed) {}
  double operator()(double from, double to) {
    return from + (to - from) * static_cast<double>(engine_() >> 11) / 0x1p53;
  }

 private:
  std::mt19937_64 engine_;
};

}  // namespace samples
