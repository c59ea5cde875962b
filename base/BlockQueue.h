#pragma once

#include <deque>
#include <map>
#include <optional>

#include "base/Executor.h"

namespace base {

/// The blocks of one executor, ready and delayed, in the order in which they have to run. The
/// executor guards it.
class BlockQueue {
 public:
  void push(Block block) { ready_.push_back({{}, std::move(block)}); }
  Delayed pushAt(int64_t dueUs, Block block);
  /// Hands the block out, so that it is destroyed without the executor's lock; empty when it has
  /// already been taken.
  Block cancel(const Delayed& delayed);

  /// Moves what has become due behind the ready blocks.
  void promote(int64_t nowUs);
  bool hasReady() const { return !ready_.empty(); }
  size_t readyCount() const { return ready_.size(); }
  /// The ready block at the place; 0 is the oldest.
  Block take(size_t place = 0);
  std::optional<int64_t> nextDueUs() const;
  /// Hands all blocks out, so that they are destroyed without the executor's lock.
  std::deque<Block> clear();

 private:
  struct Ready {
    Delayed delayed;
    Block block;
  };
  std::deque<Ready> ready_;
  std::map<Delayed, Block> delayed_;
  uint64_t lastNumber_ = 0;
};

}  // namespace base
