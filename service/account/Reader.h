#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <mutex>

#include "base/Database.h"
#include "service/account/Records.h"

namespace service {

/// A connection for whoever only reads. It shows what was last committed, and never waits for those
/// who write; one reads after the other. Any thread.
class Reader {
  class Turns;

 public:
  /// For a database whose tables are there. `revision` is at most that of the last commit.
  Reader(const std::filesystem::path& path, const std::atomic<uint64_t>& revision);

  /// All that the work reads is of one moment, and of this revision or a later one. Writing throws.
  void read(const std::function<void(Records&, uint64_t revision)>& work);

  /// Nobody reads as long as the caller has this lock. Without waiting, it may not get it.
  std::unique_lock<Turns> pause(bool waits);

 private:
  /// A ticket lock: whoever has waited longest is next. A mutex may go to the same busy thread for
  /// ever.
  class Turns {
   public:
    void lock() {
      const uint32_t mine = tickets_++;
      for (uint32_t now = turn_; now != mine; now = turn_) turn_.wait(now);
    }
    bool try_lock() {
      uint32_t free = turn_;
      return tickets_.compare_exchange_strong(free, free + 1);
    }
    void unlock() {
      ++turn_;
      turn_.notify_all();
    }

   private:
    std::atomic<uint32_t> tickets_ = 0;
    std::atomic<uint32_t> turn_ = 0;
  };

  Turns readers_;  // only one of them waits for the connection: pause() comes next
  Turns turns_;
  Records records_;
  const std::atomic<uint64_t>& lastRevision_;
};

}  // namespace service
