#include "base/Wait.h"

#include "base/Process.h"

namespace base {

bool wait(const std::function<bool()>& condition, std::optional<Millis> limit) {
  return Process::current().world().wait(condition, limit);
}

void wakeWaiters() {
  Process::current().world().wakeWaiters();
}

void pause(Millis time) {
  wait([] { return false; }, time);
}

}  // namespace base
