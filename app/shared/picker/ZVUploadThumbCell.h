#pragma once

#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/screens/cells/ZVCollectionViewCell.h"

/// A photo or video of the phone in a grid: its thumbnail, a video's length, and a cloud when it is
/// backed up. Main thread.
class ZVUploadThumbCell : public ZVCollectionViewCell {
 public:
  void setCurrentCellItem(const ListItem& item) override;
  void setBackup(bool isBackedUp);

  void reloadThumbImageView() override;
  void didEndDisplay() override;
  void prepareForReuse() override;

 private:
  void showSigns();

  ZVAssetInfoPtr assetInfo_;
  ZVAssetInfo::ImageRequest request_;
};
