#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"

#include <algorithm>
#include <cmath>

#include "base/Process.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr int kColumns = 4;
constexpr int kMostPixels = 11;

double screenWidth() {
  return ui::Screen::main().size().width();
}

double itemSide(int count, const QMarginsF& inset, double gap) {
  return (screenWidth() - inset.left() - inset.right() - (count - 1) * gap) / count;
}

/// What did last, for screens where nothing does.
struct LastGap {
  double points = 1;
};

}  // namespace

ZVCollectionViewFlowLayout::ZVCollectionViewFlowLayout() {
  setColumnCount(kColumns);
  setHeaderSize({screenWidth(), 36});
  setFooterSize({screenWidth(), 44});
}

double ZVCollectionViewFlowLayout::autoDefaultMinimumInteritemSpacingWithColumnCount(
    int count, const QMarginsF& inset) {
  const double pixel = ui::Screen::main().pixel();
  const auto last = base::shared<LastGap>();
  for (int pixels = 1; pixels <= kMostPixels; ++pixels) {
    const double side = itemSide(count, inset, pixels * pixel) / pixel;
    if (std::abs(side - std::round(side)) * pixel >= 0.00001) continue;
    last->points = pixels * pixel;
    break;
  }
  return last->points;
}

void ZVCollectionViewFlowLayout::setColumnCount(int count) {
  count = std::max(count, 1);
  if (count == columnCount_) return;
  if (autoSpace) {
    setItemSpacing(autoDefaultMinimumInteritemSpacingWithColumnCount(count, sectionInset()));
    setLineSpacing(itemSpacing());
  }
  changeItemSizeWithColumnCount(count);
  columnCount_ = count;
  invalidate();
}

void ZVCollectionViewFlowLayout::changeItemSizeWithColumnCount(int count) {
  if (count == columnCount_ || count < 1) return;
  const double side = itemSide(count, sectionInset(), itemSpacing());
  setItemSize({side, side});
}

void ZVCollectionViewFlowLayout::copyFrom(const ZVCollectionViewFlowLayout& other) {
  autoSpace = other.autoSpace;
  setHeaderSize(other.headerSize());
  setFooterSize(other.footerSize());
  setItemSpacing(other.itemSpacing());
  setLineSpacing(other.lineSpacing());
  setColumnCount(other.columnCount());
  setPinsHeaders(other.pinsHeaders());
  zoomMinColumnCount = other.zoomMinColumnCount;
  zoomMaxColumnCount = other.zoomMaxColumnCount;
  zoomVolumeToColumnCountChange = other.zoomVolumeToColumnCountChange;
}
