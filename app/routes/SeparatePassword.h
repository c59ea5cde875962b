#pragma once

#include <functional>

namespace route {

/// Pushes the page that asks for the separate password during a login.
struct SeparatePassword {
  /// Called after the right password; finishes the login.
  std::function<void()> completion;
};

}  // namespace route
