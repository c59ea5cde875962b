#pragma once

#include "app/services/backup/engine/ZVBackupAssetItem.h"

/// One user's backed-up items on the disk. It takes seconds to write all of a long list, so the
/// newest lie in a short one beside it. For one queue at a time.
class BackupHistory {
 public:
  explicit BackupHistory(int64_t uin) : uin_(uin) {}

  /// The newest first. An asset that was backed up again may be among the older ones too.
  ZVBackupAssetItemList load();
  /// All items, the newest first.
  void store(const ZVBackupAssetItemList& items);

 private:
  bool storeAll(const ZVBackupAssetItemList& items);

  const int64_t uin_;
  /// The first item of the long list; null when there is none.
  ZVBackupAssetItemPtr firstOfLong_;
};
