#include "app/services/backup/engine/BackupHistory.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileManager.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Archive;
using platform::KeyValueStore;

namespace {

constexpr qsizetype kLongestShortList = 500;

}  // namespace

BackupHistory::BackupHistory(int64_t uin)
    : uin_(uin), announced_(KeyValueStore::open(ZVFileManager::backupDBName(uin))) {}

ZVBackupAssetItemList BackupHistory::load() {
  const auto older = ZVFileManager::successAssetItemsLocalStorage<ZVBackupAssetItem>(uin_);
  firstOfLong_ = older.value(0);
  return ZVFileManager::newSuccessAssetItemsLocalStorage<ZVBackupAssetItem>(uin_) + older;
}

void BackupHistory::store(const ZVBackupAssetItemList& items, const QStringList& addedContentIDs) {
  const qsizetype added = firstOfLong_ ? items.indexOf(firstOfLong_) : -1;
  const bool isShort = added >= 0 && added <= kLongestShortList;
  const bool isStored = isShort
                            ? ZVFileManager::storageNewSuccessAssetItems(items.first(added), uin_)
                            : storeAll(items);
  if (!isStored) {
    return platform::logError(kModuleGalleryBackup, "cannot store the list of backed-up items");
  }
  KeyValueStore::Changes changes;
  for (const QString& id : addedContentIDs) changes.emplace_back(id.toUtf8(), std::nullopt);
  if (announced_) announced_->write(changes);
}

BackupHistory::Announced BackupHistory::loadAnnounced() const {
  Announced announced;
  if (!announced_) return announced;
  announced_->walk([&](const QByteArray& contentID, const QByteArray& video) {
    announced.insert(QString::fromUtf8(contentID), Archive::readRecord<ZelvarFile>(video));
    return true;
  });
  return announced;
}

void BackupHistory::noteAnnounced(const QString& contentID, const ZelvarFilePtr& video) {
  if (announced_) announced_->put(contentID.toUtf8(), video ? Archive::write(*video) : "");
}

bool BackupHistory::storeAll(const ZVBackupAssetItemList& items) {
  if (!ZVFileManager::storageSuccessAssetItems(items, uin_)) return false;
  firstOfLong_ = items.value(0);
  return ZVFileManager::storageNewSuccessAssetItems(ZVBackupAssetItemList(), uin_);
}
