#pragma once

#include <atomic>
#include <string>

namespace platform::photos {

enum class Authorization { notDetermined = 0, restricted = 1, denied = 2, authorized = 3 };

/// An access right that the person has given or refused. Its file lies beside the app's home, so a
/// reset of the app doesn't change it. Any thread.
class StoredAuthorization {
 public:
  explicit StoredAuthorization(const std::string& fileName);

  Authorization get() const { return value_; }
  /// False when it had that value already.
  bool set(Authorization value);

 private:
  const std::string path_;
  std::atomic<Authorization> value_ = Authorization::notDetermined;
};

}  // namespace platform::photos
