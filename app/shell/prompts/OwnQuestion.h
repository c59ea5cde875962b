#pragma once

#include "platform/foundation/queues/Timer.h"

/// A question that the app asks by itself. It comes when nothing covers the screen and nobody
/// writes: else it would take a click into the text, and the next letters would replace what is
/// still selected there. Main thread.
class OwnQuestion {
 public:
  static bool mayCome();

  /// Now, or as soon as it may come; instead of one that waits.
  void ask(std::function<void()> show);
  void cancel() { wait_.cancel(); }

 private:
  platform::Timer wait_;
};
