#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "platform/foundation/queues/Queue.h"

namespace platform {

/// Turns many requests into few runs: the handler gets, on its queue, all values merged since it
/// last began. One run at a time on any queue; requests during it give one more. Its end
/// drops what is pending; a run that has begun ends. Any thread.
class MergingTrigger {
 public:
  enum class Merge { add, bitOr };
  using Handler = std::function<void(uint64_t merged)>;

  MergingTrigger(const Queue& queue, Merge merge, Handler handler);
  MergingTrigger(const MergingTrigger&) = delete;
  MergingTrigger& operator=(const MergingTrigger&) = delete;

  /// A value of 0 asks for nothing.
  void merge(uint64_t value = 1);

 private:
  struct State;
  const std::shared_ptr<State> state_;
};

}  // namespace platform
