#pragma once

#include <map>

#include "base/Clock.h"
#include "sdk/login/wire/Primitives.h"

namespace service {

/// Dialogues that wait for the client's next request, each under a random token. They lapse, and a
/// restart forgets them. One thread at a time.
template <class State>
class Pending {
 public:
  explicit Pending(base::Millis life = std::chrono::minutes(10)) : life_(life) {}

  /// Gives the token.
  QByteArray add(State state) {
    const int64_t now = base::clock().monotonicMs();
    std::erase_if(entries_, [now](const auto& entry) { return entry.second.endMs <= now; });
    const QByteArray token = AuthexRandStr(kAuthexKeySize);
    entries_.insert_or_assign(token, Entry{std::move(state), now + life_.count()});
    return token;
  }

  /// Null for a token that is unknown or has lapsed.
  State* find(const QByteArray& token) {
    const auto found = entries_.find(token);
    const bool isLive = !token.isEmpty() && found != entries_.end() &&
                        found->second.endMs > base::clock().monotonicMs();
    return isLive ? &found->second.state : nullptr;
  }

  void remove(const QByteArray& token) { entries_.erase(token); }

 private:
  struct Entry {
    State state;
    int64_t endMs;
  };

  const base::Millis life_;
  std::map<QByteArray, Entry> entries_;
};

}  // namespace service
