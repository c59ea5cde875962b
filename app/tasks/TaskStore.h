#pragma once

#include "app/tasks/records/ZVTaskInfo.h"

namespace platform {
class KeyValueStore;
}

/// One user's records of one manager on disk, by task id. Opened on first use; failures are logged
/// and not reported, since the lists in memory go on without it. For one queue.
class TaskStore {
 public:
  explicit TaskStore(QString name) : name_(std::move(name)) {}

  /// Leaves out what is no record.
  ZVTaskInfoList load();
  // All or nothing.
  void save(const ZVTaskInfoList& tasks);
  void remove(const ZVTaskInfoList& tasks);
  void destroy();

 private:
  platform::KeyValueStore* database();

  const QString name_;
  std::shared_ptr<platform::KeyValueStore> database_;
};
