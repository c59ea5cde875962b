#pragma once

#include "app/shared/screens/cells/ZVCollectionResuableHeaderView.h"
#include "app/shared/screens/cells/ZVCollectionViewCell.h"
#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The layout, cells and header of the grid of picture groups. Main thread.

class ZVGroupLayout final : public ZVCollectionViewFlowLayout {
 public:
  ZVGroupLayout();
};

/// A picture with a name below it.
class GroupTile : public ZVCollectionViewCell {
 public:
  GroupTile();

  void layout() override;

 protected:
  QRectF imageViewFrame() const override;

  const std::shared_ptr<ui::Label> nameLabel;
};

/// A ZelvarGroup: its cover and the number of its pictures.
class ZVGroupCollectionViewCell final : public GroupTile {
 public:
  ZVGroupCollectionViewCell();

  void setCurrentCellItem(const ListItem& item) override;
  void reloadThumbImageView() override;
  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> maskImageView_;
  const std::shared_ptr<ui::Label> countLabel_;
};

class ZVGroupAddCollectionViewCell final : public GroupTile {
 public:
  ZVGroupAddCollectionViewCell();

  void reloadThumbImageView() override;
};

/// The pictures that are being moved: the first one and their number.
class ZVGroupChooseHeaderView final : public ZVCollectionResuableHeaderView {
 public:
  static constexpr double kHeight = 70;

  /// `files` is not empty.
  explicit ZVGroupChooseHeaderView(const ZelvarFileList& files);

  void setEditing(bool, bool = false, ui::Finished = {}) override {}
};
