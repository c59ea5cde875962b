#pragma once

#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

namespace service {

/// The ways in which a server is still to misbehave, for tests. A fault says how many times it
/// comes. Any thread.
template <class Fault>
class FaultQueue {
 public:
  void add(Fault fault) {
    const std::lock_guard lock(mutex_);
    if (fault.times > 0) faults_.push_back(std::move(fault));
  }
  void clear() {
    const std::lock_guard lock(mutex_);
    faults_.clear();
  }

  /// The first one that is meant.
  template <class IsMeant>
  std::optional<Fault> take(IsMeant isMeant) {
    const std::lock_guard lock(mutex_);
    const auto due = std::ranges::find_if(faults_, isMeant);
    if (due == faults_.end()) return std::nullopt;
    const Fault fault = *due;
    if (--due->times == 0) faults_.erase(due);
    return fault;
  }

 private:
  std::mutex mutex_;
  std::vector<Fault> faults_;
};

}  // namespace service
