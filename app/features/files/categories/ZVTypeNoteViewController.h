#pragma once

#include "app/features/files/BrowserListViewController.h"

/// All of the user's notes, the newest first, in sections by their age. Main thread.
class ZVTypeNoteViewController final : public BrowserListViewController {
 public:
  ZVTypeNoteViewController();

  /// `today` is its midnight, in seconds since 1970. Any thread.
  static ListLoader::Content sectionsByAge(const ZelvarNoteList& notes, int64_t today);

  void beginLoadData(bool refresh) override;
  void deleteItemAction() override;

 private:
  CloudLists shownLists() const override { return {.kinds = CloudLists::notes}; }
  void didLoad(ListLoader::Content& content, const ListLoader::Status& status) override;
  QString footerViewText() const override;
  int64_t listCellActionMenus() const override { return kListActionShare | kListActionDelete; }
  DropDownBlocks actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
};
