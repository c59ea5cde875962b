#pragma once

#include "app/features/files/BrowserListViewController.h"
#include "app/features/files/music/MusicCells.h"
#include "app/features/files/music/MusicGroup.h"

/// All of the user's songs: one by one, or grouped by singer or by album. Main thread.
class ZVTypeMusicViewController final : public BrowserListViewController {
 public:
  ZVTypeMusicViewController();

  static BrowserListTraits traits(int64_t tapCode, int64_t menuCode);

  bool isEditable() const override { return grouping_ == MusicGrouping::time; }
  void beginLoadData(bool refresh) override;

 private:
  void switchContent(MusicGrouping grouping);
  QString footerViewText() const override;
  ListViewClass listCellClass() const override {
    return ListViewClass::of<ZVAlbumListCollectionViewCell>();
  }
  ListViewClass thumbCellClass() const override {
    return ListViewClass::of<ZVAlbumGridCollectionViewCell>();
  }
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  std::optional<QSizeF> sizeForItemAtIndexPath(ui::CollectionView& list,
                                               ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  MusicGrouping grouping_ = MusicGrouping::time;
};
