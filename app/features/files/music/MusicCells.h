#pragma once

#include "app/shared/filelist/TypeListViews.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"

/// The cells of the music lists. Each shows a song or a MusicGroup. Main thread.

class ZVAlbumListCollectionViewCell final : public ZVBaseListCollectionViewCell {
 public:
  ZVAlbumListCollectionViewCell();

  void setCurrentCellItem(const ListItem& item) override;
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void reloadThumbImageView() override;
  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> maskImageView_;
};

class ZVAlbumGridCollectionViewCell final : public ZVBaseTypeCell {
 public:
  /// By which a group's tile is higher than a song's.
  static constexpr double kDetailHeight = 14;

  ZVAlbumGridCollectionViewCell();

  void setCurrentCellItem(const ListItem& item) override;
  void reloadThumbImageView() override;
  void layout() override;

 private:
  const std::shared_ptr<ui::Label> detailLabel_;
};
