#pragma once

#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/features/files/music/MusicCells.h"

/// The songs of one singer or album, as they were given: it never asks the service. Main thread.
class ZVTypeMusicAlbumListViewController final : public ZVDirectoryViewController {
 public:
  ZVTypeMusicAlbumListViewController(const QString& title, ZelvarFileList songs);

  void beginLoadData(bool refresh) override;
  void removeWithRemoveObjects(const ListSection& items) override;
  void moreItemAction() override { FileActionsViewController::moreItemAction(); }
  void renameItemAction() override;

 private:
  void rename(const ZelvarItemPtr& song);
  bool offersAdding() const override { return false; }
  QString footerViewText() const override;
  ZVEmptyView::Ptr makeEmptyView() override { return BrowserListViewController::makeEmptyView(); }
  ListViewClass listCellClass() const override {
    return ListViewClass::of<ZVAlbumListCollectionViewCell>();
  }
  ListViewClass thumbCellClass() const override {
    return ListViewClass::of<ZVAlbumGridCollectionViewCell>();
  }
  void didPressedListActionView(ZVBaseListActionView& view, int64_t menuItem) override;
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;

  ZelvarFileList musicFileList_;
};
