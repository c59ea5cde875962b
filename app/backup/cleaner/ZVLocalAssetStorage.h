#pragma once

#include "app/backup/cleaner/ZVPhotoCleanerStorage.h"
#include "app/local/ZVAlbumFileListHandleForIPhone.h"

/// The cleaner's data: the phone's pictures that the cloud holds, by day. Main thread.
class ZVLocalAssetStorage final : public ZVPhotoCleanerStorage {
 public:
  /// Asks for the cloud's photo list again: another device may have deleted from it.
  ZVLocalAssetStorage();

  void reloadData() override;
  bool didSynchronized() const override;
  std::span<const ZVAssetInfoList> photoGroups() const override { return days_.sections; }
  QStringList groupTitles() const override { return days_.titles; }
  size_t numberOfPhotos() const override { return numberOfPhotos_; }

 protected:
  PhotoSelection& selection() override { return selectedItems_; }

 private:
  /// What the days were made of.
  ZVAssetInfoList inCloud_;
  ZVAlbumFileListHandleForIPhone::Days days_;
  size_t numberOfPhotos_ = 0;
  PhotoSelection selectedItems_;
};
