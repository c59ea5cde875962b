#pragma once

#include <mutex>

namespace base {

/// Bounds what messages hold in memory, all together, before they are complete. Any thread.
class ArrivingBytes {
 public:
  /// What each message may hold besides, such as a block of an upload: nobody can shut out what
  /// most clients ask.
  static constexpr size_t kAlways = 1 << 20;
  explicit ArrivingBytes(size_t most) : left_(most) {}

  /// One message on its way. What it holds is free again at its end.
  class Message {
   public:
    explicit Message(ArrivingBytes& all) : all_(all) {}
    ~Message() { mayHold(0); }
    Message(const Message&) = delete;
    Message& operator=(const Message&) = delete;

    /// Asked as the bytes come: what was announced alone takes nothing from others. False when not
    /// so many are left.
    bool mayHold(size_t count) {
      if (count <= kAlways) count = 0;
      const std::lock_guard lock(all_.mutex_);
      if (count > held_ + all_.left_) return false;
      all_.left_ = all_.left_ + held_ - count;
      held_ = count;
      return true;
    }

   private:
    ArrivingBytes& all_;
    size_t held_ = 0;
  };

 private:
  std::mutex mutex_;
  size_t left_;
};

}  // namespace base
