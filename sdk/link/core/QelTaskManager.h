#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "sdk/runtime/CXPTaskIO.h"

enum class QelTaskType {
  /// One task for a name, shared by all who ask.
  Shared,
  /// Up to five tasks for a name, each for one user at a time.
  Pool,
};

/// Lends worker tasks to those who must not block the SDK task: "report", "dns", "log". Any thread.
class QelTaskManager {
 public:
  ~QelTaskManager();

  /// The task runs until everybody who took it has released it. Null for an empty name, and once
  /// stopAll() was called.
  std::shared_ptr<CXPTaskIO> alloc(const std::string& name, QelTaskType type = QelTaskType::Shared);
  void release(const std::string& name, const std::shared_ptr<CXPTaskIO>& task);
  /// Ends every worker and waits for it.
  void stopAll();

 private:
  struct Worker {
    std::shared_ptr<CXPTaskIO> task;
    int users = 0;
  };
  /// Null while there is room for another one.
  static Worker* workerToShare(std::vector<Worker>& workers, QelTaskType type);

  std::mutex mutex_;
  std::map<std::string, std::vector<Worker>> workers_;
  bool stopped_ = false;
};
