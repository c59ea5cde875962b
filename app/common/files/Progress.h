#pragma once

#include <atomic>
#include <cstdint>

#include "base/Process.h"

/// How many units of a piece of work are done. Any thread.
/// The app does not use it yet.
struct Progress {
  /// One for the whole process.
  static Progress& uploadProgress() { return *base::shared<Progress>(); }

  void finish() {
    if (completedUnitCount < totalUnitCount) completedUnitCount = totalUnitCount.load();
  }

  std::atomic<int64_t> totalUnitCount = 0;
  std::atomic<int64_t> completedUnitCount = 0;
};
