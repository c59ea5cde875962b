#pragma once

#include "platform/ui/lists/CollectionView.h"

/// One row of a bottom menu: labelled icons that scroll sideways. Main thread.
class IconStrip final : public ui::CollectionView,
                        public ui::CollectionDataSource,
                        public ui::CollectionDelegate {
 public:
  struct Icon {
    QString label;
    QString picture;
    std::function<void()> tapped;
  };
  struct Style {
    QSizeF itemSize;
    double gap = 0;
    QMarginsF insets;
    /// Inside an item. The label starts at the top of its frame and takes the lines that fit.
    QRectF iconFrame;
    QRectF labelFrame;
    QColor labelColor;
  };

  /// As wide as the screen's shorter side, in the middle of a panel of this width.
  IconStrip(const Style& style, double panelWidth, double y, double height);
  static double stripWidth();

  void setIcons(std::vector<Icon> icons);

 private:
  int numberOfItemsInSection(CollectionView&, int) override;
  ui::CellPtr cellForItemAtIndexPath(CollectionView&, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(CollectionView&, ui::IndexPath path) override;

  std::vector<Icon> icons_;
};
