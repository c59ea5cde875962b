#include "sdk/patch/runtime/Monitor.h"

#include "base/Wait.h"

namespace patch {

bool Monitor::lock(std::optional<base::Millis> limit) {
  while (!isHeldHere()) {
    std::thread::id nobody;
    if (owner_.compare_exchange_strong(nobody, std::this_thread::get_id())) break;
    isWanted_ = true;
    if (!base::wait([this] { return owner_ == std::thread::id(); }, limit)) return false;
  }
  ++depth_;
  return true;
}

void Monitor::unlock() {
  if (--depth_ > 0) return;
  owner_ = std::thread::id();
  if (isWanted_.exchange(false)) base::wakeWaiters();
}

}  // namespace patch
