#pragma once

#include "app/common/items/ItemSet.h"
#include "app/services/local/ZVAssetInfo.h"

/// Selected photos in the order of selecting, with the running sum of their sizes. Main thread.
class PhotoSelection {
 public:
  const ItemSet& items() const { return items_; }
  ZVAssetInfoList photos() const;
  int64_t bytes() const { return bytes_; }

  void add(const ZVAssetInfoList& photos);
  void remove(const ZVAssetInfoList& photos);
  /// Takes out whatever is not among these.
  void keepOnly(const ZVAssetInfoList& photos);

 private:
  ItemSet items_;
  int64_t bytes_ = 0;
};
