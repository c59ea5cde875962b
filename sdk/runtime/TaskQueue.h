#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/Executor.h"
#include "sdk/runtime/CScopeCall.h"

namespace runtime {

/// The calls of one task and the executor that they run on while it is started. Shared with the
/// executor's blocks, because a call may drop the task that runs it. Any thread.
class TaskQueue : public std::enable_shared_from_this<TaskQueue> {
 public:
  explicit TaskQueue(std::string name) : name(std::move(name)) {}

  /// False when it is started already.
  bool start(const std::function<base::ExecutorPtr()>& make);
  /// False when it is not.
  bool stop();
  bool isStarted() const;
  /// On the thread of the task.
  bool isCurrent() const;

  uint32_t push(CScopeCall call);
  uint32_t pushDelayed(CScopeCall call, base::Millis delay, bool repeat);
  void cancel(uint32_t id);

  const std::string name;

 private:
  struct Entry {
    CScopeCall call;
    uint32_t id;
    bool repeat = false;
    base::Millis delay{0};
  };
  /// Entries due at the same time run in the order pushed.
  using Place = std::pair<int64_t, uint64_t>;

  void round();
  void wake();
  void schedule();
  void endIfStopped();
  void dropDiscarded(std::unique_lock<std::mutex>& lock);
  void runImmediate(std::unique_lock<std::mutex>& lock);
  void runDue(std::unique_lock<std::mutex>& lock);
  void insert(Entry entry);
  uint32_t nextId();
  bool isUsed(uint32_t id) const;

  mutable std::mutex mutex_;
  base::ExecutorPtr executor_;
  /// Stopped from outside while they finish their last call.
  std::vector<base::ExecutorPtr> ending_;
  bool started_ = false;
  bool running_ = false;  // a round runs now
  bool posted_ = false;   // a round is on its way
  base::Delayed wake_;
  int64_t wakeUs_ = 0;

  std::deque<Entry> immediate_;
  std::map<Place, Entry> delayed_;
  std::unordered_map<uint32_t, Place> places_;
  /// Cancelled calls wait here, so that what they hold is destroyed on the task's thread.
  std::vector<CScopeCall> discarded_;
  uint32_t repeating_ = 0;  // the repeating call that runs now; 0 once it is cancelled
  uint32_t lastId_ = 0;
  bool wrapped_ = false;
  uint64_t order_ = 0;
};

}  // namespace runtime
