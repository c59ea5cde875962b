#pragma once

#include <QHash>
#include <QSet>
#include <mutex>

#include "app/services/backup/engine/ZVBackupAssetItem.h"

/// The engine's three lists: the queue, the failed items and the backed-up items. Changed on the
/// engine's queue only; the getters copy, on any thread.
class BackupLists {
 public:
  ZVBackupAssetItemList queued() const;
  ZVBackupAssetItemList failed() const;
  ZVBackupAssetItemList succeeded() const;
  qsizetype queuedCount() const;
  /// The length of the queue when it was last rebuilt.
  qsizetype rebuiltCount() const;
  /// Null when the queue is empty.
  ZVBackupAssetItemPtr firstQueued() const;

  /// For a login, with the user's stored history. Of each asset the first item counts.
  void reset(ZVBackupAssetItemList history);
  /// Queues the assets, but for those backed up since the login, which a filter result may still
  /// list. With another number of losses these count no more. The running item, if any, stays
  /// first.
  void rebuild(const ZVAssetInfoList& assets, int losses, const ZVBackupAssetItemPtr& running);
  /// Then empties the failed list. The running item stays first.
  void doMvFailItemToRear();
  void clearFailed();

  // Each takes the item out of the queue.
  void markSucceeded(const ZVBackupAssetItemPtr& item, const QString& contentID);
  void markFailed(const ZVBackupAssetItemPtr& item);
  void markCancelled(const ZVBackupAssetItemPtr& item);

 private:
  void dequeue(const ZVBackupAssetItemPtr& item, ZVBackupItemState state);

  mutable std::mutex mutex_;
  ZVBackupAssetItemList queued_;
  ZVBackupAssetItemList failed_;
  ZVBackupAssetItemList succeeded_;
  qsizetype rebuiltCount_ = 0;

  // Only the engine's queue knows these.
  QSet<const ZVAssetInfo*> failedAssets_;
  /// With the contentID of what was sent.
  QHash<const ZVAssetInfo*, QString> succeededSinceLogin_;
  int losses_ = 0;
  /// By identifier, since items from the archive have records of their own.
  QSet<QString> succeededIds_;
};
