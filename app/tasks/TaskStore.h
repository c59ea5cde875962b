#pragma once

#include "app/tasks/records/ZVTaskInfo.h"
#include "platform/foundation/KeyValueStore.h"

/// One user's records of one manager on disk, by task id. Opened on first use; what the disk
/// refuses is logged, and goes along with the next write. For one queue.
class TaskStore {
 public:
  explicit TaskStore(QString name) : name_(std::move(name)) {}
  ~TaskStore() { flush(); }

  /// Leaves out what is no record. Nullopt when the disk refuses, as a full one does.
  std::optional<ZVTaskInfoList> load();
  // All or nothing.
  void save(const ZVTaskInfoList& tasks);
  void remove(const ZVTaskInfoList& tasks);
  void destroy();
  bool hasUnwritten() const { return !unwritten_.isEmpty(); }
  void flush();

 private:
  platform::KeyValueStore* database();

  const QString name_;
  std::shared_ptr<platform::KeyValueStore> database_;
  QHash<QByteArray, std::optional<QByteArray>> unwritten_;
};
