#include "app/services/backup/engine/ZVAlbumBackupStore.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"

ZVAlbumBackupStore::ZVAlbumBackupStore(int64_t uin)
    : statusKey_(CloudUserDefaultsUtils::getUserCfgKey("__kBackupStatus__", uin)),
      pausedKey_(CloudUserDefaultsUtils::getUserCfgKey("__kBackupPaused__", uin)) {}

int64_t ZVAlbumBackupStore::backupStatus() const {
  return CloudUserDefaultsUtils::integerForKey(statusKey_);
}

bool ZVAlbumBackupStore::backupPaused() const {
  return CloudUserDefaultsUtils::boolForKey(pausedKey_);
}

// The engine sets both before every item, and each write goes to the disk.

void ZVAlbumBackupStore::setBackupStatus(int64_t status) const {
  if (status != backupStatus()) CloudUserDefaultsUtils::setInteger(status, statusKey_);
}

void ZVAlbumBackupStore::setBackupPaused(bool paused) const {
  if (paused != backupPaused()) CloudUserDefaultsUtils::setBool(paused, pausedKey_);
}
