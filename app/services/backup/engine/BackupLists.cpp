#include "app/services/backup/engine/BackupLists.h"

#include <algorithm>
#include <utility>

ZVBackupAssetItemList BackupLists::queued() const {
  const std::lock_guard lock(mutex_);
  return queued_;
}

ZVBackupAssetItemList BackupLists::failed() const {
  const std::lock_guard lock(mutex_);
  return failed_;
}

ZVBackupAssetItemList BackupLists::succeeded() const {
  const std::lock_guard lock(mutex_);
  return succeeded_;
}

qsizetype BackupLists::queuedCount() const {
  const std::lock_guard lock(mutex_);
  return queued_.size();
}

qsizetype BackupLists::rebuiltCount() const {
  const std::lock_guard lock(mutex_);
  return rebuiltCount_;
}

ZVBackupAssetItemPtr BackupLists::firstQueued() const {
  const std::lock_guard lock(mutex_);
  return queued_.value(0);
}

void BackupLists::reset(ZVBackupAssetItemList history) {
  clearFailed();
  succeededSinceLogin_.clear();
  losses_ = 0;
  succeededIds_.clear();
  history.removeIf([this](const ZVBackupAssetItemPtr& item) {
    const ZVAssetInfoPtr asset = item->assetInfo();
    if (!asset || succeededIds_.contains(asset->localID())) return true;
    succeededIds_ << asset->localID();
    return false;
  });
  const std::lock_guard lock(mutex_);
  succeeded_.swap(history);
  queued_.clear();
  rebuiltCount_ = 0;
}

void BackupLists::rebuild(const ZVAssetInfoList& assets, int losses,
                          const ZVBackupAssetItemPtr& running) {
  if (std::exchange(losses_, losses) != losses) succeededSinceLogin_.clear();
  QHash<const ZVAssetInfo*, ZVBackupAssetItemPtr> known;
  for (const ZVBackupAssetItemPtr& item : queued()) known.insert(item->assetInfo().get(), item);
  ZVBackupAssetItemList items;
  items.reserve(std::ssize(assets) + 1);
  if (running) items << running;
  for (const ZVAssetInfoPtr& asset : assets) {
    const auto sent = succeededSinceLogin_.constFind(asset.get());
    if (sent != succeededSinceLogin_.cend() && *sent == asset->contentID()) continue;
    const ZVBackupAssetItemPtr item = known.value(asset.get());
    if (!item || item != running)
      items << (item ? item : ZVBackupAssetItem::assetItemWithInfo(asset));
  }
  const std::lock_guard lock(mutex_);
  queued_.swap(items);
  rebuiltCount_ = queued_.size();
}

void BackupLists::doMvFailItemToRear() {
  if (failedAssets_.isEmpty()) return;
  ZVBackupAssetItemList items = queued();
  std::ranges::stable_partition(items, [this](const ZVBackupAssetItemPtr& item) {
    return item->state() == ZVBackupItemState::uploading ||
           !failedAssets_.contains(item->assetInfo().get());
  });
  clearFailed();
  const std::lock_guard lock(mutex_);
  queued_.swap(items);
}

void BackupLists::clearFailed() {
  failedAssets_.clear();
  const std::lock_guard lock(mutex_);
  failed_.clear();
}

void BackupLists::markSucceeded(const ZVBackupAssetItemPtr& item, const QString& contentID) {
  dequeue(item, ZVBackupItemState::backedUp);
  const ZVAssetInfoPtr asset = item->assetInfo();
  const auto isSameAsset = [&](const ZVBackupAssetItemPtr& other) {
    return other->assetInfo()->localID() == asset->localID();
  };
  succeededSinceLogin_.insert(asset.get(), contentID);
  const std::lock_guard lock(mutex_);
  if (failedAssets_.remove(asset.get())) failed_.removeIf(isSameAsset);
  if (succeededIds_.contains(asset->localID())) succeeded_.removeIf(isSameAsset);
  succeededIds_ << asset->localID();
  succeeded_.prepend(item);
}

void BackupLists::markFailed(const ZVBackupAssetItemPtr& item) {
  dequeue(item, ZVBackupItemState::failed);
  if (failedAssets_.contains(item->assetInfo().get())) return;
  failedAssets_ << item->assetInfo().get();
  const std::lock_guard lock(mutex_);
  failed_ << item;
}

void BackupLists::markCancelled(const ZVBackupAssetItemPtr& item) {
  dequeue(item, ZVBackupItemState::queued);
}

void BackupLists::dequeue(const ZVBackupAssetItemPtr& item, ZVBackupItemState state) {
  item->setState(state);
  const std::lock_guard lock(mutex_);
  queued_.removeOne(item);
}
