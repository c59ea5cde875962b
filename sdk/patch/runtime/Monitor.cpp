#include "sdk/patch/runtime/Monitor.h"

#include "base/Wait.h"

namespace patch {

bool Monitor::lock(std::optional<base::Millis> limit) {
  while (!isHeldHere()) {
    const uint64_t turn = turns_;
    std::thread::id nobody;
    if (owner_.compare_exchange_strong(nobody, std::this_thread::get_id())) break;
    isWanted_ = true;
    if (!base::wait([this, turn] { return turns_ != turn; }, limit)) return false;
  }
  ++depth_;
  return true;
}

void Monitor::unlock() {
  if (--depth_ > 0) return;
  owner_ = std::thread::id();
  ++turns_;
  if (isWanted_.exchange(false)) base::wakeWaiters();
}

}  // namespace patch
