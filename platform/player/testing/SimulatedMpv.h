#pragma once

namespace platform::testing {

/// Players made after this "play" every file for some seconds of base::clock(), black and silent:
/// the real engine has threads of its own, which a simulation cannot order. For all programs of the
/// test.
void useSimulatedMpv();

}  // namespace platform::testing
