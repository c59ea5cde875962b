#pragma once

#include <functional>
#include <memory>

#include "base/Executor.h"

namespace platform {

/// Runs operations in order, at most `width` at a time. An operation may end long after its start
/// has returned, by calling `done`. Any thread.
class OperationQueue {
 public:
  /// Ends the operation; so does dropping the last copy.
  using Done = std::function<void()>;

  struct Operation {
    /// Runs on a worker thread that may block.
    std::function<void(Done done)> start;
    /// Told once, on the thread that cancels, unless the operation has already ended. When it had
    /// not started it never will; else it has to end by itself, soon. That may be asked of it while
    /// `start` is still running.
    std::function<void(bool hadStarted)> cancelled;
  };

  class Handle {
   public:
    Handle() = default;
    void cancel() const;

   private:
    friend class OperationQueue;
    struct Entry;
    std::weak_ptr<Entry> entry_;
  };

  explicit OperationQueue(int width);
  /// What has not started is dropped without a word.
  ~OperationQueue();
  OperationQueue(const OperationQueue&) = delete;
  OperationQueue& operator=(const OperationQueue&) = delete;

  Handle add(Operation operation);

 private:
  struct State;
  const std::shared_ptr<State> state_;
};

}  // namespace platform
