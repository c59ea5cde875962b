#pragma once

#include <memory>
#include <mutex>

namespace base {

/// Bounds what all requests together hold in memory before anybody knows who sends them. Any
/// thread.
class ArrivingBytes {
 public:
  explicit ArrivingBytes(size_t most) : free_(std::make_shared<Free>()) { free_->left = most; }

  /// Holds so many as long as the result lives, also beyond this object; null when there are not so
  /// many left. A few are always free, like the thread of their connection: nobody can shut out
  /// what most clients ask.
  std::shared_ptr<const void> hold(size_t count) {
    if (count <= kAlwaysFree) count = 0;
    const std::lock_guard lock(free_->mutex);
    if (count > free_->left) return nullptr;
    free_->left -= count;
    return {free_.get(), [free = free_, count](Free*) {
              const std::lock_guard release(free->mutex);
              free->left += count;
            }};
  }

 private:
  struct Free {
    std::mutex mutex;
    size_t left = 0;
  };
  static constexpr size_t kAlwaysFree = 64 << 10;
  const std::shared_ptr<Free> free_;
};

}  // namespace base
