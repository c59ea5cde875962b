#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "base/Clock.h"

namespace platform {

/// For work that can be made to take long, such as the reading of untrusted files. So much of it
/// goes on at once, and no two with the same content: the second finds what the first has made. Any
/// thread.
class Places {
 public:
  explicit Places(size_t count = SIZE_MAX) : count_(count) {}

  /// The place is left with the last copy of the result. Null when none gets free in time, when the
  /// program ends, and when the client has hung up for whom this thread would wait: hundreds of
  /// them would hold all places of a server.
  std::shared_ptr<void> take(const std::string& content,
                             base::Millis patience = base::Millis::max());

 private:
  void leave(const std::string& content);

  const size_t count_;
  std::mutex mutex_;
  std::condition_variable hasLeft_;
  std::set<std::string> taken_;
};

}  // namespace platform
