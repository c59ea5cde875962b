#include "sdk/runtime/CXPEvent.h"

void CXPEvent::Signal() {
  signalled_ = true;
  base::wakeWaiters();
}

bool CXPEvent::Wait(std::optional<base::Millis> limit) {
  const int64_t start = base::clock().monotonicMs();
  // Another waiter may take the signal between the look and the pass.
  while (!Pass()) {
    std::optional<base::Millis> left = limit;
    if (limit) *left -= base::Millis(base::clock().monotonicMs() - start);
    if (left && *left <= base::Millis(0)) return false;
    if (!base::wait([this] { return signalled_.load(); }, left)) return Pass();
  }
  return true;
}

bool CXPEvent::Pass() {
  return reset_ == Reset::manual ? signalled_.load() : signalled_.exchange(false);
}
