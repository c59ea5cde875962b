#pragma once

#include <cstdint>

/// Whose settings and files the common services work on. The account's user manager writes it. Any
/// thread.
class CommonSources {
 public:
  /// The number of the current user record; 0 before the first login.
  static int64_t currentUin();
  static void setCurrentUin(int64_t uin);
};
