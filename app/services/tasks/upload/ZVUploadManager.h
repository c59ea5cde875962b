#pragma once

#include "app/services/tasks/ZVTaskManager.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/Error.h"

class UploadRun;

/// The queue of uploads, one at a time: compress a video, hash, ask the service, send what it
/// lacks. kCloudTaskFinishedNotification carries the asset (`object.as<ZVAssetInfo>()`, null for a
/// local file) and under kTask a ZVUploadTaskInfoPtr. Threads as for ZVTaskManager.
class ZVUploadManager final : public ZVTaskManager {
 public:
  static const std::shared_ptr<ZVUploadManager>& sharedInstance();
  ZVUploadManager();

  void willLogout() override;

  // `force` allows a cellular network. The quality applies to videos only.

  /// Into the backup directory, which the service chooses.
  void uploadAssets(const ZVAssetInfoList& assets, bool force, ZVUploadQuality quality);
  /// A null key is the user's main directory.
  void uploadAssets(const ZVAssetInfoList& assets, const QByteArray& destinationDirKey, bool force,
                    ZVUploadQuality quality);
  /// As one batch.
  void uploadShareAlbumList(const ZVAssetInfoList& assets, const ZelvarDirPtr& toDir,
                            const ZelvarDirPtr& rootDir, bool force, ZVUploadQuality quality);
  void uploadFile(const QString& path, const QString& name, const QByteArray& inDirKey, bool force);

  /// Starts a task whose folder is gone, and all others that lack the same one, with a folder of
  /// the user's own cloud.
  void startInFolder(const ZelvarDirPtr& dir, const ZVTaskInfoPtr& task);

  /// Both take records of ZVUploadTaskInfo.
  void startTask(const ZVTaskInfoPtr& task) override { startTasks({task}); }
  void startTasks(ZVTaskInfoList tasks);

  /// Deletes the compressed copy of a video, never the original, and makes the record describe the
  /// original again, to be compressed by the next run. A task that has succeeded keeps its file
  /// and size. On the queue that owns the record.
  static void removeHighVideoWith(ZVUploadTaskInfo& task);

 private:
  QString taskDBName() const override;
  void processNextTask() override;
  void cancelProcessTask() override;
  void cancelTask(const ZVTaskInfoPtr& task) override;
  void discardFiles(const ZVTaskInfoList& tasks) override;
  bool isHeldBack(const ZVTaskInfo& task) const override;

  std::shared_ptr<UploadRun> makeRun(const ZVUploadTaskInfoPtr& task);
  void awaitLibrary() const;
  void findPath(const ZVUploadTaskInfoPtr& task);
  void askAhead();
  void runEnded(const ZVUploadTaskInfoPtr& task, const platform::Error& error);
  void uploadFileSuccessWithTaskInfo(const ZVUploadTaskInfoPtr& task);
  void refreshLibraryList();

  std::shared_ptr<UploadRun> current_;
  /// Have asked ahead, and start when it is the turn of their tasks.
  std::vector<std::shared_ptr<UploadRun>> ahead_;
  platform::Observer libraryObserver_{this};
  mutable std::atomic<bool> isAwaitingLibrary_ = false;
  bool isRefreshing_ = false;
  bool needsRefresh_ = false;
};
