#pragma once

#include <memory>

#include "base/Executor.h"

/// The engine's lanes: the blocks of each run one after the other, those of different lanes side by
/// side. Any thread.
class xpAsyncTaskPool {
 public:
  static const std::shared_ptr<xpAsyncTaskPool>& getInstance();

  /// Every change of a task and every event for its owner.
  const base::ExecutorPtr tasks = base::makeExecutor("upload tasks");
  /// Reports, which may wait for a slow server.
  const base::ExecutorPtr reports = base::makeExecutor("upload reports");
};
