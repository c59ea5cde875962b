#pragma once

#include "app/features/files/BrowserListViewController.h"

/// The pictures of one group. The tool bar of edit mode sets its cover, renames or deletes it, and
/// moves pictures to another group. Main thread.
class ZVGroupImageViewController final : public BrowserListViewController {
 public:
  explicit ZVGroupImageViewController(ZelvarGroupPtr group);

  void beginLoadData(bool refresh) override;
  void reloadThumbData() override;
  void refreshTitle() override;
  void checkToolBarEnabled() override;

 private:
  void coverAction();
  void modifyAction();
  void deleteAction();
  void moveAction();
  void movePictureToAlbumGroup(const ZelvarFileList& pictures, int64_t groupId);

  CloudLists shownLists() const override { return {.kinds = CloudLists::pictureGroups}; }
  bool offersSelectAll() const override { return true; }
  void makeToolBarItems() override;
  void setupNormalNavigationItem() override;
  QString footerViewText() const override;
  ListViewClass thumbCellClass() const override {
    return ListViewClass::of<ZVCollectionViewCell>();
  }
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;

  const ZelvarGroupPtr currentGroup_;
  std::shared_ptr<ui::BarItem> coverItem_;
  std::shared_ptr<ui::BarItem> moveItem_;
};
