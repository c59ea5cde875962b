#pragma once

#include "app/features/feed/ZVFeedModel.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"

/// All items of one entry of the feed, with edit mode and the file actions: as rows, or as a grid
/// when the entry's section is one. Main thread.
class ZVFeedDirViewController final : public ZVBaseTypeViewController {
 public:
  explicit ZVFeedDirViewController(const ZVFeedModel& entry);

  void beginLoadData(bool refresh) override;
  void moreItemAction() override { showOrganizeSheet(); }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  CloudLists shownLists() const override { return {.kinds = CloudLists::feed}; }
  /// Until so many items are there.
  void fetch(bool refresh, size_t count);
  void showItems(const ZelvarItemList& items, bool hasMore, bool finished);

  bool offersSelectAll() const override { return true; }
  ListViewClass listCellClass() const override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  int64_t listCellActionMenus() const override;
  QString footerViewText() const override { return {}; }
  DropDownBlocks actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  const QString feedID_;
  const bool isGrid_;
  const bool isNoteList_;
  bool loading_ = false;
  bool didReceviedNetworkRespondse_ = false;
};
