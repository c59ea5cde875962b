#pragma once

#include <functional>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Timer.h"

/// Repeats a request that has failed and that the session cannot do without: when the network comes
/// back, and until then at growing intervals. Its owner ends it at the sign-out. Main thread.
class Retry {
 public:
  Retry();

  /// Does nothing while nobody is signed in, since failures may come late.
  void later(std::function<void()> request);
  void end();

 private:
  void repeatNow();

  std::function<void()> request_;
  double seconds_ = 0;
  platform::Timer timer_;
  platform::Observer observer_;
};
