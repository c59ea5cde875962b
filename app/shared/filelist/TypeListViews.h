#pragma once

#include "app/shared/screens/cells/ZVBaseFileGridCollectionCell.h"
#include "app/shared/screens/cells/ZVCollectionResuableHeaderView.h"
#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"

/// The layouts, grid cell and section header that typed lists use by default. Main thread.

inline constexpr double kTypeListCellHeight = 55;
/// For the name below a thumbnail.
inline constexpr double kDirectoryFileGridBottomHeight = 18;

class ZVTypeListLayout : public ZVCollectionViewFlowLayout {
 public:
  ZVTypeListLayout();
};

class ZVTypeThumbLayout : public ZVCollectionViewFlowLayout {
 public:
  ZVTypeThumbLayout();
};

class ZVBaseTypeCell : public ZVBaseFileGridCollectionCell {
 public:
  void layout() override;

 protected:
  QRectF checkedButtonFrame() const override;
};

/// Looks the same in edit mode.
class ZVBaseTypeRecentHeader : public ZVCollectionResuableHeaderView {
 public:
  void setEditing(bool, bool = false, ui::Finished = {}) override {}
};
