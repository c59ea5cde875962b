#pragma once

#include <mutex>
#include <utility>

#include "sdk/cloud/net/Login.h"

namespace cloud {

/// A value in memory that belongs to one login: the next login finds it empty, and an ended one
/// cannot change it. Any thread.
template <class Value>
class PerLogin {
 public:
  /// Runs the work under the lock, so it must not call back. For an ended login it runs on an
  /// empty value that is dropped afterwards.
  template <class Work>
  auto with(const Login& login, Work work) {
    Value scratch{};
    if (!login.isCurrent()) return work(scratch);
    const std::lock_guard lock(mutex_);
    if (std::exchange(login_, login) != login) std::swap(value_, scratch);
    return work(value_);
  }

  Value get(const Login& login) {
    return with(login, [](const Value& value) { return value; });
  }
  void set(const Login& login, Value value) {
    with(login, [&](Value& held) { std::swap(held, value); });
  }
  void reset() {
    const std::lock_guard lock(mutex_);
    value_ = {};
  }

 private:
  std::mutex mutex_;
  Login login_;
  Value value_{};
};

}  // namespace cloud
