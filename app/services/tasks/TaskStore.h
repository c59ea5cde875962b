#pragma once

#include "app/services/tasks/records/ZVTaskInfo.h"
#include "platform/foundation/files/KeyValueStore.h"

/// One user's records of one manager on disk, by task id. Opened on first use; what the disk
/// refuses is logged, and goes along with the next write. For one queue.
class TaskStore {
 public:
  explicit TaskStore(QString name, base::Durable durable = base::Durable::process)
      : name_(std::move(name)), durable_(durable) {}
  ~TaskStore() { flush(); }
  const QString& name() const { return name_; }

  /// With what is yet to be written; leaves out what is no record. Nullopt when the disk refuses.
  std::optional<ZVTaskInfoList> load();
  /// Damage may have cost it some that were made since that time.
  bool mayLackTasks(const QDateTime& madeSince) {
    return !database() || database_->mayLackRecords(madeSince);
  }
  // All or nothing.
  /// In place of those that are gone.
  void save(const ZVTaskInfoList& tasks, const ZVTaskInfoList& gone = {});
  void remove(const ZVTaskInfoList& tasks) { save({}, tasks); }
  void destroy();
  bool hasUnwritten() const { return !unwritten_.isEmpty(); }
  ZVTaskInfoList unwrittenTasks() const;
  void flush();

 private:
  platform::KeyValueStore* database();
  bool isAllGone() const;

  const QString name_;
  const base::Durable durable_;
  std::shared_ptr<platform::KeyValueStore> database_;
  QHash<QByteArray, std::optional<QByteArray>> unwritten_;
};
