#pragma once

#include "app/shared/screens/cells/ZVBaseFileGridCollectionCell.h"

/// A folder in a grid: a wide tile with its icon or cover and its name. Main thread.
class ZVBaseDirGridCollectionCell : public ZVBaseFileGridCollectionCell {
 public:
  ZVBaseDirGridCollectionCell();

  void setCurrentCellItem(const ListItem& item) override;
  /// Its pictures come with the item.
  void reloadThumbImageView() override {}
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void layout() override;

 protected:
  void styleCheckedButton(ui::Button&) override {}
  QRectF checkedButtonFrame() const override;
};
