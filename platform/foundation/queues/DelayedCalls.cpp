#include "platform/foundation/queues/DelayedCalls.h"

#include <utility>

namespace platform {

void DelayedCalls::later(const std::string& step, double seconds, std::function<void()> call) {
  const auto place = calls_.emplace(step, Timer());
  place->second.once(seconds, [this, place, call = std::move(call)] {
    calls_.erase(place);
    call();
  });
}

}  // namespace platform
