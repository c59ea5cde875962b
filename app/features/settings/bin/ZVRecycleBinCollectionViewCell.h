#pragma once

#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"

/// The orders of the recycle bin. The numbers are stored.
enum class BinOrder : int64_t { deletionTime = 0, expiryTime = 1 };

/// A row of the recycle bin. Main thread.
class ZVRecycleBinCollectionViewCell final : public ZVBaseListCollectionViewCell {
 public:
  struct Detail {
    QString text;
    /// Less than a week is left.
    bool isUrgent = false;
  };
  /// All times are milliseconds since 1970; `ttl` is when the item goes for good.
  static Detail detailFor(BinOrder order, int64_t ttl, int64_t dtime, int64_t now);

  /// Tells the time of its item by which the list is ordered.
  void showTime(BinOrder order);

  void reloadThumbImageView() override;
};
