#pragma once

#include "platform/foundation/queues/Timer.h"

namespace patch {

/// Collects the scripts' garbage when a script asks for it. Asked on any thread; works on main.
class JTMemoryHelper {
 public:
  /// One collection, a second after the last request.
  static void wantToClearMemory();

 private:
  platform::Timer timer_;
};

}  // namespace patch
