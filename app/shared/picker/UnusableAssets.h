#pragma once

#include "app/common/items/ListItem.h"

class ZVAssetInfo;

/// Finds the photos and videos whose content cannot be read now. Any thread.
struct UnusableAssets {
  enum class Reason { none, onlyInCloud, damaged };

  /// As last known; refreshAssetInfo() makes the record ask again.
  static Reason reasonFor(const ZVAssetInfo& asset);
  static UnusableAssets among(const ListSection& assets);

  ListSection items;
  /// For the user; empty when there are none.
  QString message;
};
