#include "sdk/webnet/core/proxy/SPDYSessionManager.h"

#include "platform/net/NetworkFacts.h"

namespace webnet {

std::shared_ptr<SPDYSession> SPDYSessionManager::activeSession() {
  const bool isCellular =
      platform::NetworkFacts::current().status == platform::NetworkFacts::cellular;
  for (const Pooled& each : pool_) {
    if (each.isCellular == isCellular && each.session->isUsable()) return each.session;
  }
  const auto session =
      std::make_shared<SPDYSession>(static_cast<SPDYSessionDelegate&>(*this), queue_);
  pool_.push_back({session, isCellular});
  session->connect(server_);
  return session;
}

void SPDYSessionManager::queueStream(const SPDYStreamPtr& stream) {
  pendingStreams_.emplace(stream->priority, stream);
  dispatch();
}

void SPDYSessionManager::dispatch() {
  if (pendingStreams_.empty()) return;
  const auto session = activeSession();
  while (!pendingStreams_.empty() && session->capacity() > 0) {
    session->openStream(pendingStreams_.extract(pendingStreams_.begin()).mapped());
  }
}

void SPDYSessionManager::streamCanceled(const SPDYStreamPtr& stream) {
  std::erase_if(pendingStreams_, [&](const auto& each) { return each.second == stream; });
  for (const Pooled& each : std::vector(pool_)) each.session->cancelStream(stream);
}

void SPDYSessionManager::networkLost() {
  for (const Pooled& each : std::vector(pool_)) each.session->close(platform::httpConnectionLost);
}

/// Not dispatched here: the session is in the middle of its input, and tells of its room after it.
void SPDYSessionManager::refusedStream(const SPDYStreamPtr& stream) {
  pendingStreams_.emplace(stream->priority, stream);
}

/// Waiting requests fail rather than connect again and again; their loads go direct.
void SPDYSessionManager::sessionClosed(const SPDYSession& session, const platform::Error& error) {
  std::erase_if(pool_, [&](const Pooled& each) { return each.session.get() == &session; });
  for (const auto& [priority, stream] : std::exchange(pendingStreams_, {})) {
    stream->delivery->end(error);
  }
}

}  // namespace webnet
