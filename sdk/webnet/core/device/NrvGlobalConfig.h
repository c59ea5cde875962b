#pragma once

#include <atomic>
#include <cstdint>

namespace webnet {

/// Two settings that the whole library reads. Shared; any thread.
struct NrvGlobalConfig {
  /// The access point's number; 0 on a cellular network.
  std::atomic<int64_t> wifiAddr = 0;
  std::atomic<bool> bSpdyAccelerateOn = false;
};

}  // namespace webnet
