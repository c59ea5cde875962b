#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/Executor.h"

class xpUploadSliceBase;

/// The worker that reads the bytes of waiting requests and posts them, one after the other, in the
/// order of their queueing. Any thread.
class xpUploadThreadPool {
 public:
  static const std::shared_ptr<xpUploadThreadPool>& shared();

  void enqueue(const std::vector<std::shared_ptr<xpUploadSliceBase>>& slices);
  /// Ends the task's running transfers. Its waiting requests have been dropped before.
  void closeConn(const std::string& taskID);

 private:
  const base::ExecutorPtr worker_ = base::makeExecutor("upload worker");
};
