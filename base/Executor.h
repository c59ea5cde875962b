#pragma once

#include <functional>
#include <memory>
#include <string>

#include "base/Clock.h"

namespace base {

using Block = std::function<void()>;

/// Names one delayed block, to cancel it.
struct Delayed {
  int64_t dueUs = 0;
  uint64_t number = 0;
  auto operator<=>(const Delayed&) const = default;
  explicit operator bool() const { return number != 0; }
};

/// Runs blocks. A serial executor runs one at a time in the order of posting; the global one runs
/// many side by side and starts a thread when all are busy. Any thread may post. When the last
/// reference goes, what was posted still runs and delayed blocks are dropped.
class Executor : public std::enable_shared_from_this<Executor> {
 public:
  virtual ~Executor() = default;

  /// Never runs the block inline.
  virtual void post(Block block) = 0;
  /// Blocks due at the same time run in posting order. A delay of 0 means the next turn.
  virtual Delayed postAfter(Millis delay, Block block) = 0;
  /// True when the block had not been started and never will be.
  virtual bool cancel(const Delayed& delayed) = 0;
  /// Ends the running block, drops the rest and joins; called from its own block it does not join.
  /// Later posts are dropped.
  virtual void stop() = 0;
  virtual const std::string& name() const = 0;

  bool isCurrent() const { return current().get() == this; }
  /// The executor whose block is running; null on a plain thread.
  static std::shared_ptr<Executor> current();
};

using ExecutorPtr = std::shared_ptr<Executor>;

/// A new serial executor with a thread of its own, of the running program.
ExecutorPtr makeExecutor(std::string name);
/// The shared one that runs blocks side by side.
ExecutorPtr globalExecutor();
/// The one that all screens live on: Qt's event loop in the app, a thread in plain programs.
ExecutorPtr mainExecutor();

inline void postToMain(Block block) {
  mainExecutor()->post(std::move(block));
}

/// Runs the block on the executor and returns when it has ended: inline when already there. Also
/// returns when the executor drops the block. Waiting for the main executor from another one is a
/// programming error and aborts.
void runAndWait(const ExecutorPtr& executor, const Block& block);

}  // namespace base
