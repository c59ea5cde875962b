#pragma once

#include "app/features/sharedfolders/FolderRequests.h"
#include "app/routes/TabPage.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"

/// The base of the list of shared folders and of the list of what one holds: cloud items below an
/// action row, loaded in one piece. Main thread.
class SharedListViewController : public ZVBaseTypeViewController, public TabPage {
 public:
  struct Texts {
    QString action;
    QString empty;
    QString emptyDetail;
  };

  explicit SharedListViewController(Texts texts);

  void viewDidLoad() override;
  void reloadThumbData() override;
  /// Uncovers the refresh header and reloads.
  void tabBarControllerDidAgainSelected() override;

 protected:
  /// The section of the action row.
  ListSection actionSection() const { return {actionMarker_}; }
  /// An answer of the SDK: the cached one, or the last.
  void show(ListSections sections, bool finished);
  virtual void didSelectAction() = 0;
  virtual void didSelectItem(ui::IndexPath path) = 0;

  ZVEmptyView::Ptr makeEmptyView() override;
  ListViewClass listCellClass() const override;
  int64_t listCellActionMenus() const override { return kListActionNone; }
  QString footerViewText() const override { return ""; }
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

  platform::DelayedCalls delayed_;

 private:
  const Texts texts_;
  const ListItem actionMarker_ = std::make_shared<platform::Model>();
};
