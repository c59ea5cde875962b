#pragma once

#include "app/features/files/BrowserListViewController.h"
#include "app/features/files/TitleMenu.h"
#include "app/shared/actions/ActionSupport.h"
#include "sdk/cloud/model/ZelvarDir.h"

/// The content of one cloud folder: its folders, then its files. Main thread.
class ZVDirectoryViewController : public BrowserListViewController,
                                  public ZVTitleChouseViewDelegate {
 public:
  /// With a folder it is a page with a bar of its own; without, the user's root inside a tab host.
  explicit ZVDirectoryViewController(ZelvarDirPtr dir = nullptr);

  /// Onto the page's navigation stack.
  static void push(const ZelvarDirPtr& dir, ui::ViewController& from);
  /// For uploads into `dir`, the root for null. A folder made there is opened over the page.
  static void showAddSheet(ui::BarItem& plus, ui::ViewController& page, const ZelvarDirPtr& dir);

  /// For the root: null until the user's record has come.
  const ZelvarDirPtr& currentDir() const { return currentDir_; }

  void beginLoadData(bool refresh) override;
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void moreItemAction() override { showOrganizeSheet(); }
  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;

 protected:
  ZVDirectoryViewController(ZelvarDirPtr dir, BrowserListTraits traits);

  virtual bool offersAdding() const { return true; }

  CloudLists shownLists() const override;
  void didLoad(ListLoader::Content& content, const ListLoader::Status& status) override;
  bool offersSelectAll() const override { return loadingTitleView() != nullptr; }
  ItemOrder lastViewOrder() const override;
  QString footerViewText() const override;
  ZVEmptyView::Ptr makeEmptyView() override;
  DropDownBlocks actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell) override;
  using BrowserListViewController::cellForItemAtIndexPath;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  std::optional<QSizeF> sizeForItemAtIndexPath(ui::CollectionView& list,
                                               ui::IndexPath path) override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;

 private:
  void loadRoot();
  bool hasFixedOrder() const;
  size_t numberOfDir() const;
  bool isFolderSection(int section) const;
  void updateRightItems();
  void willDismissWithSelectedObject(ZVTitleChouseView&, const ZVTCbjectPtr& entry) override;

  ZelvarDirPtr currentDir_;
  TitleMenu titleMenu_;
  bool didRetry4EmptyRequest_ = false;
};
