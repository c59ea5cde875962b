#pragma once

#include <functional>
#include <vector>

/// An asynchronous step. It calls `finish` when it is done, on any thread; only its first call
/// counts.
/// The app does not use it yet.
using ZVTask = std::function<void(std::function<void()> finish)>;

/// Runs steps and then the completion, if any, on the thread that finished last.
class ZVTaskQueue {
 public:
  /// Each step starts on the thread where the one before it finished.
  static void sequenceOperations(std::vector<ZVTask> tasks, std::function<void()> completion);
  /// All start on this thread, in order.
  static void parallerOperations(const std::vector<ZVTask>& tasks,
                                 std::function<void()> completion);
};
