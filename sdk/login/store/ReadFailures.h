#pragma once

#include <atomic>
#include <cstdint>

/// What could not be read on this phone. The bits go to the server with every login.
using ReadFailures = std::atomic<uint8_t>;

namespace ReadFailure {
enum : uint8_t {
  guidInConfig = 0x01,
  guidList = 0x02,
  fileKey = 0x04,
  everyKey = 0x08,
  logSwitchedOff = 0x10,
};
}  // namespace ReadFailure
