#pragma once

#include "app/services/tasks/ZVTaskManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "platform/foundation/Error.h"

/// The queue of downloads: one at a time, and those with priority beside it. Removing a task
/// deletes what it has downloaded. Threads as for ZVTaskManager.
class ZVDownloadManager final : public ZVTaskManager {
 public:
  static const std::shared_ptr<ZVDownloadManager>& sharedInstance();
  ZVDownloadManager();

  /// Takes a ZVDownloadTaskInfo. A file that is queued already keeps its record, which takes on the
  /// new one's flags.
  void startTask(const ZVTaskInfoPtr& task) override;

 private:
  QString taskDBName() const override;
  void processNextTask() override;
  void cancelProcessTask() override;
  void cancelTask(const ZVTaskInfoPtr& task) override;
  void discardFiles(const ZVTaskInfoList& tasks) override;
  void listsLoaded() override;

  void run(const ZVDownloadTaskInfoPtr& task);
  void runEnded(const ZVDownloadTaskInfoPtr& task, const platform::Error& error);
  void retryWithRoom(const ZVTaskInfoPtr& task);
  void processTaskSuccess(const ZVDownloadTaskInfoPtr& task);
  void trySaveToAlbum(const ZVTaskInfoPtr& task);
  void albumRefused(const ZVTaskInfoPtr& task, const platform::Error& reason);
  void fetchForAlbum(const ZVTaskInfoPtr& task);

  uint64_t lastRun_ = 0;
  /// By task id.
  QHash<QString, uint64_t> runs_;
};
