#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"

/// Returns to the system what the phone has freed.
class FreeMemory {
 public:
  /// Before any other thread starts.
  static void limit();

  /// As long as it lives, also what lies between memory in use.
  FreeMemory();

 private:
  platform::Observer observer_;
  platform::Timer rest_;
};
