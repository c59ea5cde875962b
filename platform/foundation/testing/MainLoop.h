#pragma once

#include <functional>

#include "base/Clock.h"

namespace platform::testing {

/// Runs the main queue and Qt's events until the condition holds; false after the limit.
bool runUntil(const std::function<bool()>& condition, base::Millis limit = base::Millis(20'000));

}  // namespace platform::testing
