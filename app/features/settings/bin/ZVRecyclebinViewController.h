#pragma once

#include "app/features/settings/bin/ZVRecycleBinCollectionViewCell.h"
#include "app/features/settings/bin/ZVRecycleBinManager.h"
#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"
#include "app/shared/views/controls/ZVTitleChouseView.h"
#include "app/shared/views/messages/LoadingTip.h"

/// The recycle bin, page by page in the service's order. Restores items or deletes them for good,
/// each after a confirmation. Main thread.
class ZVRecyclebinViewController final : public ZVBaseTypeViewController,
                                         public ZVTitleChouseViewDelegate,
                                         public ZVSchemeHandlerDelegate {
 public:
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<ZVRecyclebinViewController>();
  }
  ZVRecyclebinViewController();

  void viewDidLoad() override;
  void beginLoadData(bool refresh) override;
  void checkToolBarEnabled() override;
  /// Also selects what has not been loaded yet.
  void checkAllAction(ui::BarItem& sender) override;

 private:
  // Loading
  CloudLists shownLists() const override { return {.kinds = CloudLists::recycleBin}; }
  /// Goes on page after page until as many are there as wanted.
  struct Load {
    int64_t position = 0;  // at the service
    size_t wanted = 0;
    ItemSet listed = {};
  };
  void request(const Load& load);
  void didReceivePage(Load load, const ZelvarItemList& items, bool isLast);
  void didFailToLoad(const platform::Error& error);
  void endSelectingAll(bool selects);

  // The order
  void segmentedAction();
  void setChooser(std::shared_ptr<ZVTitleChouseView> chooser);
  void willDismissWithSelectedObject(ZVTitleChouseView&, const ZVTCbjectPtr& entry) override;
  void setViewOrder(BinOrder order);

  // Restoring and deleting
  enum class Action { restore, erase };
  void confirm(Action action, const ZelvarItemList& items);
  void perform(Action action, const ZelvarItemList& items);
  void didFinish(Action action, const ZVRecycleBinManager::BatchResult& result);
  ItemSet listedItems(const ZVRecycleBinManager::BatchResult& result) const;

  bool offersSelectAll() const override { return true; }
  ListViewClass listCellClass() const override;
  int64_t listCellActionMenus() const override { return kListActionNone; }
  QString footerViewText() const override;
  ZVEmptyView::Ptr makeEmptyView() override;
  void makeToolBarItems() override;
  void setupNormalNavigationItem() override;
  void setupEditNavigationItem() override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;
  void didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, ui::Button&) override;

  BinOrder viewOrder_;
  /// Where the next page begins at the service. After the last page it stays at that page's start.
  int64_t offset_ = 0;
  bool isRequestingList_ = false;
  /// The remaining pages are being loaded, to be selected with the rest.
  bool awaitsAll_ = false;
  LoadingTip loadingTip_;
  uint64_t request_ = 0;  // answers to earlier requests are dropped
  std::shared_ptr<ZVTitleChouseView> chooser_;
  std::shared_ptr<ui::BarItem> restoreItem_;
};
