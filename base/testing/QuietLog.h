#pragma once

#include <cstdlib>

#include "base/Log.h"

namespace base::testing {

/// Keeps the expected complaints out of a test's output. With ZELVAR_LOUD set, shows every line.
class QuietLog {
 public:
  QuietLog() {
    if (std::getenv("ZELVAR_LOUD")) {
      setLogLevel(LogLevel::debug);
    } else {
      setLogHook([](const LogLine&) {});
    }
  }
  ~QuietLog() { setLogHook(nullptr); }
  QuietLog(const QuietLog&) = delete;
  QuietLog& operator=(const QuietLog&) = delete;
};

}  // namespace base::testing
