#pragma once

#include <mutex>
#include <utility>

namespace platform {

/// One set of facts that may change at any time: read whole, from any thread.
template <class Facts>
class Settable {
 public:
  Facts get() const {
    std::lock_guard lock(mutex_);
    return facts_;
  }
  /// Returns what stood before.
  Facts set(Facts facts) {
    std::lock_guard lock(mutex_);
    return std::exchange(facts_, std::move(facts));
  }

 private:
  mutable std::mutex mutex_;
  Facts facts_;
};

}  // namespace platform
