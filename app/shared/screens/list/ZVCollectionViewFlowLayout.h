#pragma once

#include "platform/ui/lists/FlowLayout.h"

/// A grid by its number of columns: square items as wide as whole pixels allow. Subclasses set
/// other values in their constructors. Main thread.
class ZVCollectionViewFlowLayout : public ui::FlowLayout {
 public:
  ZVCollectionViewFlowLayout();

  int columnCount() const { return columnCount_; }
  void setColumnCount(int count);
  /// Only the size of the items, for a layout that a zoom moves to.
  void changeItemSizeWithColumnCount(int count);
  /// Takes over everything but the item size, which follows from it.
  void copyFrom(const ZVCollectionViewFlowLayout& other);

  /// The smallest gap that leaves every item a whole number of pixels.
  static double autoDefaultMinimumInteritemSpacingWithColumnCount(int count,
                                                                  const QMarginsF& inset);

  /// The gaps follow the number of columns.
  bool autoSpace = true;
  // How far a zoom goes, and by how many columns at a time.
  int zoomMinColumnCount = 4;
  int zoomMaxColumnCount = 10;
  int zoomVolumeToColumnCountChange = 3;

 private:
  int columnCount_ = 0;
};
