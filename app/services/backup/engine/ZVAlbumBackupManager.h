#pragma once

#include <atomic>
#include <limits>

#include "app/services/account/ZVServiceManager.h"
#include "app/services/backup/PlannedStep.h"
#include "app/services/backup/engine/BackupHistory.h"
#include "app/services/backup/engine/BackupLists.h"
#include "app/services/backup/engine/ZVAlbumBackupStore.h"
#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "app/services/tasks/records/ZVUploadTaskInfo.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/records/Settable.h"

class UploadRun;

/// User info of ZVAlbumBackupDidFinishedNotification, beside the ZVUploadTaskInfoPtr under kTask:
/// how many items are left in the queue. The object is the ZVAssetInfo.
inline const QString kBackupRemainCountKey = QStringLiteral("remainCount");

/// Backs up what the filter does not find in the cloud, one asset at a time, while the user's rules
/// allow it. The queue is never stored: the filter finds it again after every start. Any thread,
/// and no getter waits; the work runs on its own serial queue. The ZVAlbumBackup notifications come
/// on main.
class ZVAlbumBackupManager final : public ZVServiceProtocol,
                                   public std::enable_shared_from_this<ZVAlbumBackupManager> {
 public:
  /// The numbers are stored.
  enum class Status { off = 0, waiting = 1, backingUp = 2, paused = 3, finished = 4 };

  static const std::shared_ptr<ZVAlbumBackupManager>& sharedInstance();

  void willLogin() override;
  /// Returns when nothing of this user runs any more.
  void willLogout() override;

  /// Holds over restarts of the app.
  void pauseBackup();
  void resumeBackup();
  /// Queues the failed items again, behind the others.
  void restartBackup();
  void cleanFailedAssetItems();
  /// Refreshes the cloud SDK's list of pictures and videos.
  void refreshLibraryList();

  Status getStatus() const { return status_; }
  static bool enableAutoBackup();
  /// The first item is the one that is being backed up.
  ZVBackupAssetItemList backupAssetItems() const { return lists_.queued(); }
  ZVBackupAssetItemList failedAssetItems() const { return lists_.failed(); }
  /// The newest first.
  ZVBackupAssetItemList successAssetItems() const { return lists_.succeeded(); }
  qsizetype countOfUnbackupAssetInfoExceptUploading() const { return lists_.rebuiltCount(); }
  /// Null between items, and while the item's content is being hashed.
  ZVUploadTaskInfoPtr backupingTaskInfo() const { return backupingTaskInfo_.get(); }
  /// Why the backup is waiting; see BackupRules.h.
  platform::Error backupError() const { return backupError_.get(); }
  /// Of the last success since the login.
  QDateTime backupDate() const { return backupDate_.get(); }

 private:
  /// One login. Whatever is written or sent takes its user from here.
  struct Session {
    int64_t uin;
    ZVAlbumBackupStore store;
    /// Used on the history's queue after the login.
    std::shared_ptr<BackupHistory> history;
  };
  using Step = void (ZVAlbumBackupManager::*)();

  /// Logs the name. The step is dropped when nobody is signed in by then.
  void onQueue(const char* name, Step step);
  void registerNotification();

  // Events, on the queue.
  void onLogin(int64_t uin);
  void onLogout();
  void onPauseBackup();
  void onResumeBackup();
  void onRestartBackup();
  void onSettingChanged();
  void onCleanFailed();
  void onConditionChanged();
  void onServiceBack();

  void evaluate();
  void setStatus(Status status);
  void doFilterAlbum();
  void noteArrived(const ZVPhotoFilterManager::Result& found, const ZVBackupAssetItemPtr& running);
  void planRetry();
  void cancelRetry();

  // The current item, on the queue.
  void startBackupTask();
  bool isTooLarge(const ZVAssetInfo& asset) const;
  void starUploadWithDigests(const QString& contentID, const QList<QByteArray>& digests);
  void runEnded(const platform::Error& error);
  void uploadFileSuccessWithTaskInfo(const ZVUploadTaskInfoPtr& task);
  void doStopBackup();
  /// Stops whatever runs for the current item, and returns that item.
  ZVBackupAssetItemPtr cancelBackupTask(ZVTaskStatus taskStatus);

  void addToHistory(const ZVBackupAssetItemPtr& item, const QString& contentID);
  /// Stores the backed-up items, and the bytes of their pictures.
  void storageSuccessAssetItems();
  /// Returns when the history is on the disk.
  void flushHistory();

  const platform::Queue backupQueue_{"com.zelvar.autobackup"};
  /// Archiving a long history would hold the uploads up.
  const platform::Queue historyQueue_{"com.zelvar.autobackup.history"};
  std::atomic<Status> status_ = Status::off;
  BackupLists lists_;
  platform::Settable<ZVUploadTaskInfoPtr> backupingTaskInfo_;
  platform::Settable<platform::Error> backupError_;
  platform::Settable<QDateTime> backupDate_;

  // Owned by the queue:
  std::shared_ptr<const Session> session_;  // null while nobody is signed in
  ZVBackupAssetItemPtr backupingAssetItem_;
  std::shared_ptr<UploadRun> run_;
  /// Changes whenever an item ends or is stopped, so that its late digests are dropped.
  uint64_t runNumber_ = 0;
  /// Of the current item, and kept so that a pause doesn't cost a large video its digests.
  struct {
    QString contentID;
    QList<QByteArray> digests;
  } lastHashed_;
  /// What was announced to the cloud, until the upload has succeeded.
  BackupHistory::Announced announced_;
  /// The contentIDs of what has succeeded since the history was last stored.
  QStringList unstored_;
  /// The smallest content that the cloud has refused for its size since the queue was rebuilt. What
  /// is as large fails unread: a full cloud would cost the battery a whole library each time.
  struct {
    int64_t bytes = std::numeric_limits<int64_t>::max();
    platform::Error error;
  } refused_;
  /// Not yet in the total of ZVBackupSizeManager, of which each change is a write to the disk.
  int64_t sentImageBytes_ = 0;
  /// Items have left the queue without being backed up.
  bool needsRetry_ = false;
  /// At least one of them because the service was away.
  bool lacksService_ = false;
  int retries_ = 0;
  backup::PlannedStep retry_{backupQueue_};
  backup::PlannedStep earlyRetry_{backupQueue_};
  backup::PlannedStep saveHistory_{backupQueue_};

  platform::Observer observer_{this};
};
