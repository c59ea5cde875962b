#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"

/// The starred files and notes in one list, the latest star first. Main thread.
class ZVFavouriteViewController final : public ZVBaseTypeViewController,
                                        public ZVSchemeHandlerDelegate {
 public:
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<ZVFavouriteViewController>();
  }
  ZVFavouriteViewController();

  void viewDidLoad() override;
  void beginLoadData(bool refresh) override;
  /// The page has no edit mode.
  void setEditing(bool, bool, ui::Finished) override {}

 private:
  /// What one of the two requests has brought. A failure keeps the items of the load before.
  struct Source {
    ListSection items;
    bool isLoading = false;
  };

  void didReceive(Source& source, ListSection items, bool finished, const platform::Error& error);
  bool isLoading() const { return starFiles_.isLoading || starNotes_.isLoading; }

  CloudLists shownLists() const override { return {.kinds = CloudLists::favourites}; }
  ItemOrder lastViewOrder() const override { return ItemOrder::newestStarFirst; }
  int64_t listCellActionMenus() const override { return kListActionNone; }
  ZVEmptyView::Ptr makeEmptyView() override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  Source starFiles_;
  Source starNotes_;
  platform::Error failure_;  // of either request
  uint64_t load_ = 0;        // answers to earlier loads are dropped
};
