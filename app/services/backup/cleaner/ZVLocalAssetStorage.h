#pragma once

#include "app/services/backup/cleaner/ZVPhotoCleanerStorage.h"
#include "app/services/local/ZVAlbumFileListHandleForIPhone.h"
#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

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

  /// To be passed before a deletion, since the list is matched by second and size and may be old:
  /// fetches the cloud's list, reads every selected photo, asks for the files that hold them, and
  /// deselects those that the cloud does not hold byte for byte. Answers on main; success when
  /// there were none.
  void verifySelection(Finish finish);

 protected:
  PhotoSelection& selection() override { return selectedItems_; }

 private:
  struct Check;

  void fetchCloudFiles(const Finish& failed, std::function<void(const ZelvarFileList&)> fetched);
  /// Brings the answer to main; the storage may have gone by then.
  std::function<void(const ZelvarFileList&, const platform::Error&)> answering(
      const Finish& failed, std::function<void(const ZelvarFileList&)> fetched);
  void compareSelection(const ZelvarFileList& cloudFiles, const Finish& finish);
  void confirmFiles(const std::shared_ptr<Check>& check);
  void deselectMissing(Check& check);

  /// What the days were made of.
  ZVAssetInfoList inCloud_;
  ZVAlbumFileListHandleForIPhone::Days days_;
  size_t numberOfPhotos_ = 0;
  PhotoSelection selectedItems_;
};
