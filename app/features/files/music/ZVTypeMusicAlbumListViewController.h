#pragma once

#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/features/files/music/MusicCells.h"
#include "app/features/files/music/MusicGroup.h"

/// The songs of one singer or album. Main thread.
class ZVTypeMusicAlbumListViewController final : public ZVDirectoryViewController {
 public:
  explicit ZVTypeMusicAlbumListViewController(const MusicGroup& group);

  void beginLoadData(bool refresh) override;
  void moreItemAction() override { FileActionsViewController::moreItemAction(); }

 private:
  CloudLists shownLists() const override { return BrowserListViewController::shownLists(); }
  bool offersAdding() const override { return false; }
  QString footerViewText() const override;
  ZVEmptyView::Ptr makeEmptyView() override { return BrowserListViewController::makeEmptyView(); }
  ListViewClass listCellClass() const override {
    return ListViewClass::of<ZVAlbumListCollectionViewCell>();
  }
  ListViewClass thumbCellClass() const override {
    return ListViewClass::of<ZVAlbumGridCollectionViewCell>();
  }

  const QString name_;
  const MusicGrouping grouping_;
};
