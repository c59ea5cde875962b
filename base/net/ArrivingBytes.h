#pragma once

#include <memory>
#include <mutex>

#include "base/Clock.h"

namespace base {

/// Bounds what messages hold in memory before they are complete: all together in bytes, and each in
/// time. Any thread.
class ArrivingBytes {
  struct Free {
    std::mutex mutex;
    size_t left = 0;
  };

 public:
  /// What each message may hold besides: nobody can shut out what most clients ask.
  static constexpr size_t kAlways = 64 << 10;
  /// Phones too give up an upload after ten minutes; on a bad network they need some of them.
  explicit ArrivingBytes(size_t most, Millis longest = Millis(600'000))
      : free_(std::make_shared<Free>()), longest_(longest) {
    free_->left = most;
  }

  /// One message on its way. What it holds is free again at its end.
  class Message {
   public:
    Message(const Message&) = delete;
    Message& operator=(const Message&) = delete;
    ~Message() { take(0); }

    /// Asked as the bytes come: what was announced alone takes nothing from others. False when not
    /// so many are left, or when the sender takes too long.
    bool mayHold(size_t count) {
      return clock().monotonicMs() < end_ && take(count <= kAlways ? 0 : count);
    }

   private:
    friend class ArrivingBytes;
    Message(std::shared_ptr<Free> free, Millis longest)
        : free_(std::move(free)), end_(clock().monotonicMs() + longest.count()) {}

    bool take(size_t count) {
      const std::lock_guard lock(free_->mutex);
      if (count > held_ + free_->left) return false;
      free_->left = free_->left + held_ - count;
      held_ = count;
      return true;
    }

    const std::shared_ptr<Free> free_;
    const int64_t end_;
    size_t held_ = 0;
  };

  /// It may outlive this object.
  std::shared_ptr<Message> begin() const {
    return std::shared_ptr<Message>(new Message(free_, longest_));
  }

 private:
  const std::shared_ptr<Free> free_;
  const Millis longest_;
};

}  // namespace base
