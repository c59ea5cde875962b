#include "app/services/backup/engine/BackupHistory.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileManager.h"
#include "platform/foundation/Log.h"

namespace {

constexpr qsizetype kLongestShortList = 500;

}  // namespace

ZVBackupAssetItemList BackupHistory::load() {
  const auto older = ZVFileManager::successAssetItemsLocalStorage<ZVBackupAssetItem>(uin_);
  firstOfLong_ = older.value(0);
  return ZVFileManager::newSuccessAssetItemsLocalStorage<ZVBackupAssetItem>(uin_) + older;
}

void BackupHistory::store(const ZVBackupAssetItemList& items) {
  const qsizetype added = firstOfLong_ ? items.indexOf(firstOfLong_) : -1;
  const bool isShort = added >= 0 && added <= kLongestShortList;
  const bool isStored = isShort
                            ? ZVFileManager::storageNewSuccessAssetItems(items.first(added), uin_)
                            : storeAll(items);
  if (!isStored) {
    platform::logError(kModuleGalleryBackup, "cannot store the list of backed-up items");
  }
}

bool BackupHistory::storeAll(const ZVBackupAssetItemList& items) {
  if (!ZVFileManager::storageSuccessAssetItems(items, uin_)) return false;
  firstOfLong_ = items.value(0);
  return ZVFileManager::storageNewSuccessAssetItems(ZVBackupAssetItemList(), uin_);
}
