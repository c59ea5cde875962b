#pragma once

#include <memory>
#include <mutex>

namespace base {

/// Bounds what all requests together hold in memory before anybody knows who sends them. Any
/// thread.
class ArrivingBytes {
 public:
  explicit ArrivingBytes(size_t most) : left_(most) {}

  /// Holds so many as long as the result lives; null when there are not so many left. A few are
  /// always free, like the thread of their connection: nobody can shut out what most clients ask.
  std::shared_ptr<const void> hold(size_t count) {
    if (count <= kAlwaysFree) count = 0;
    const std::lock_guard lock(mutex_);
    if (count > left_) return nullptr;
    left_ -= count;
    return {this, [count](ArrivingBytes* bytes) {
              const std::lock_guard release(bytes->mutex_);
              bytes->left_ += count;
            }};
  }

 private:
  static constexpr size_t kAlwaysFree = 64 << 10;
  std::mutex mutex_;
  size_t left_;
};

}  // namespace base
