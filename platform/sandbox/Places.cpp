#include "platform/sandbox/Places.h"

#include "base/net/LoopbackServer.h"
#include "platform/sandbox/Sandbox.h"

namespace platform {

std::shared_ptr<void> Places::take(const std::string& content, base::Millis patience) {
  constexpr base::Millis kPoll{kSandboxPollMs};
  std::unique_lock lock(mutex_);
  const auto enter = [&] { return taken_.size() < count_ && taken_.insert(content).second; };
  for (base::Millis waited{0}; !hasLeft_.wait_for(lock, kPoll, enter); waited += kPoll) {
    const bool isWanted = !areSandboxJobsEnded() && !base::LoopbackServer::isClientGone();
    if (waited >= patience || !isWanted) return nullptr;
  }
  return {this, [content](Places* places) { places->leave(content); }};
}

void Places::leave(const std::string& content) {
  const std::lock_guard lock(mutex_);
  taken_.erase(content);
  hasLeft_.notify_all();
}

}  // namespace platform
