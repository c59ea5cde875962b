#pragma once

#include <QHash>

#include "app/services/backup/engine/ZVBackupAssetItem.h"
#include "platform/foundation/files/KeyValueStore.h"
#include "sdk/cloud/model/ModelTypes.h"

/// One user's backed-up items on the disk. It takes seconds to write all of a long list, so the
/// newest lie in a short one beside it. For one queue at a time.
class BackupHistory {
 public:
  /// By contentID; the file is that of a compressed video, and null for all others.
  using Announced = QHash<QString, ZelvarFilePtr>;

  explicit BackupHistory(int64_t uin);

  /// The newest first. An asset that was backed up again may be among the older ones too.
  ZVBackupAssetItemList load();
  /// All items, the newest first, and the contentIDs of those added since the last time.
  void store(const ZVBackupAssetItemList& items, const QStringList& addedContentIDs);

  /// What was on its way to the cloud and has not joined the items: after a kill, only the cloud
  /// knows whether it has arrived.
  Announced loadAnnounced() const;
  /// Any thread: a long list may be on its way to the disk.
  void noteAnnounced(const QString& contentID, const ZelvarFilePtr& video);

 private:
  bool storeAll(const ZVBackupAssetItemList& items);

  const int64_t uin_;
  /// Null when the disk refuses it.
  const std::shared_ptr<platform::KeyValueStore> announced_;
  /// The first item of the long list; null when there is none.
  ZVBackupAssetItemPtr firstOfLong_;
};
