#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include "base/Clock.h"

namespace base {

/// The one way to block until something has happened. Sleeps until the condition holds or the limit
/// has passed; tells whether it held. Hold no lock meanwhile: in a simulation others run now. The
/// condition is called from any thread, often, and must only look.
bool wait(const std::function<bool()>& condition, std::optional<Millis> limit = std::nullopt);

/// Makes those that wait look at their conditions again. Signal does it by itself; without it a
/// condition is seen some milliseconds late.
void wakeWaiters();

/// Lets time pass. Only for work that must pause (a retry on a worker), never to wait for others.
void pause(Millis time);

/// A flag that one thread raises and others wait for. Copies share it.
class Signal {
 public:
  void raise() const {
    flag_->store(true, std::memory_order_release);
    wakeWaiters();
  }
  bool raised() const { return flag_->load(std::memory_order_acquire); }
  bool wait(std::optional<Millis> limit = std::nullopt) const {
    return raised() || base::wait([flag = flag_] { return flag->load(); }, limit);
  }

 private:
  std::shared_ptr<std::atomic<bool>> flag_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace base
