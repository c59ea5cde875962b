#pragma once

#include <functional>
#include <memory>

#include "platform/foundation/queues/Queue.h"

namespace platform {

/// Calls back on a queue at fixed times: `interval` seconds after it was made, and so on. Made
/// stopped. Times that pass while it is stopped give one call right after start(). Any thread.
class QueueTimer {
 public:
  QueueTimer(const Queue& queue, double interval, std::function<void()> fire);
  /// A call that is running goes on.
  ~QueueTimer() { stop(); }
  QueueTimer(const QueueTimer&) = delete;
  QueueTimer& operator=(const QueueTimer&) = delete;

  /// Starting or stopping twice changes nothing.
  void start();
  void stop();

 private:
  struct State;
  const std::shared_ptr<State> state_;
};

}  // namespace platform
