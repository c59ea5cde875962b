#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <exception>

namespace base::testing {

/// How many seeds a simulation tries: the usual number, or what ZELVAR_SEEDS asks for.
inline int seeds(int usual) {
  const char* const asked = std::getenv("ZELVAR_SEEDS");
  return asked ? std::atoi(asked) : usual;
}

/// The first of them: 1, or what ZELVAR_FIRST_SEED asks for.
inline int firstSeed() {
  const char* const asked = std::getenv("ZELVAR_FIRST_SEED");
  return asked ? std::atoi(asked) : 1;
}

/// Makes a test of its own for each seed: INSTANTIATE_TEST_SUITE_P(Seeds, Suite, eachSeed(20)).
inline auto eachSeed(int usual) {
  return ::testing::Range(firstSeed(), firstSeed() + seeds(usual));
}

/// What one of several tests does that share the seeds, to run side by side.
struct Share {
  int index = 0;
  int count = 1;
};

/// Runs a simulation with one seed after the other until one fails. The failure names its seed.
template <class Simulation>
void forSeeds(int usual, Share share, const Simulation& run) {
  const int end = firstSeed() + seeds(usual);
  for (int seed = firstSeed() + share.index; seed < end && !::testing::Test::HasFailure();
       seed += share.count) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    try {
      run(static_cast<uint64_t>(seed));
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
    }
  }
}
template <class Simulation>
void forSeeds(int usual, const Simulation& run) {
  forSeeds(usual, {}, run);
}

}  // namespace base::testing
