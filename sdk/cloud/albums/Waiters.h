#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <tuple>
#include <vector>

#include "sdk/cloud/net/Login.h"

namespace cloud {

/// The callers that wait for loads, by what is being loaded: the first one starts a load, later
/// ones join it. They are called in the order of arrival and with no lock held, so they may call
/// again; one that joins during a delivery gets that delivery. Any thread.
template <class Key, class... Results>
class Waiters {
 public:
  using Block = std::function<void(Results...)>;

  /// One running load. It serves its own callers only, never those of a later load of its key.
  struct Load {
    Waiters* waiters;
    Login login;
    Key key;
    uint64_t number;

    /// The callers go on waiting.
    void deliver(const Results&... results) const { waiters->call(*this, false, results...); }
    /// The last delivery.
    void finish(const Results&... results) const { waiters->call(*this, true, results...); }
  };

  /// The load that the caller has to run; none when it has joined a running one.
  std::optional<Load> join(const Key& key, Block block) {
    const Login login = currentLogin();
    const std::lock_guard lock(mutex_);
    const auto [entry, isNew] = entries_.try_emplace(slotOf(login, key));
    entry->second.blocks.push_back(std::move(block));
    if (!isNew) return std::nullopt;
    entry->second.number = ++loads_;
    return Load{this, login, key, loads_};
  }

  /// Drops all callers without calling them.
  void clear() {
    std::map<Slot, Entry> dropped;  // destroyed after the lock is released
    const std::lock_guard lock(mutex_);
    dropped.swap(entries_);
  }

 private:
  using Slot = std::tuple<uint64_t, uint64_t, Key>;
  struct Entry {
    uint64_t number = 0;
    std::vector<Block> blocks;
  };

  static Slot slotOf(const Login& login, const Key& key) { return {login.uin, login.number, key}; }

  void call(const Load& load, bool last, const Results&... results) {
    for (size_t index = 0; const auto block = blockAt(load, index, last); ++index) {
      (*block)(results...);
    }
  }

  /// None behind the last caller; a last delivery then ends the load in the same step.
  std::optional<Block> blockAt(const Load& load, size_t index, bool last) {
    typename std::map<Slot, Entry>::node_type ended;  // destroyed after the lock is released
    const std::lock_guard lock(mutex_);
    const auto found = entries_.find(slotOf(load.login, load.key));
    if (found == entries_.end() || found->second.number != load.number) return std::nullopt;
    if (index < found->second.blocks.size()) return found->second.blocks[index];
    if (last) ended = entries_.extract(found);
    return std::nullopt;
  }

  std::mutex mutex_;
  std::map<Slot, Entry> entries_;
  uint64_t loads_ = 0;
};

}  // namespace cloud
