#pragma once

#include <map>

#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"
#include "app/shared/screens/list/ZVBaseViewController.h"

/// A list of cloud items with the actions of its tool bar and of a row's drop-down menu. Each works
/// on the selection as it is at the call. Main thread.
class FileActionsViewController : public ZVBaseViewController,
                                  public ZVTypeListDropDownMenuDelegate,
                                  public UploadChooseDirectoryViewControllerDelegate {
 public:
  /// The cloud items of the selection, in its order.
  ZelvarItemList selectedItems();

  void shareItemAction();
  void downloadItemAction();
  virtual void deleteItemAction();
  virtual void moreItemAction();
  virtual void renameItemAction();
  void moveItemAction();
  void favoriteItemAction();
  void openInAction();
  void fileInfoAction();
  void jumpToDirAction();
  void shareDirAction();

  /// Its tab host's, when it is a tab.
  void quitParentViewControllerEditMode();
  void checkToolBarEnabled() override;

 protected:
  /// By ZVDropDownAction::Key. The row's item is the selection while they run.
  using DropDownBlocks = std::map<int, std::function<void()>>;
  virtual DropDownBlocks actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell);
  void didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, ui::Button&) override;
  /// The two halves of a row's menu, for items that have no row.
  DropDownBlocks fileActionBlocks();
  void showDropDownMenu(const ListItem& item, DropDownBlocks blocks);
  using SheetEntries = std::vector<std::pair<QString, std::function<void()>>>;
  /// Only a single item can be renamed.
  static constexpr const char* kRenameTitle = "重命名";
  void showMoreSheet(const SheetEntries& entries);
  /// That of lists whose items can be moved: move, rename, share with friends.
  void showOrganizeSheet();

  // The folder chooser of a move
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override;
  void didCancel(UploadChooseDirectoryViewController& chooser) override;

  /// Whether the more item is enabled for a selection that is not empty.
  virtual bool offersMore(size_t count, bool /*hasNote*/) const { return count == 1; }
  /// Their rows have gone already. A list that is loaded meanwhile still names them.
  const ItemSet& beingDeleted() const { return beingDeleted_; }
  void selectOnly(const ListItem& item);
  void shareItems(const ZelvarItemList& items);

  // A screen's makeToolBarItems() makes those that it shows.
  std::shared_ptr<ui::BarItem> shareItem;
  std::shared_ptr<ui::BarItem> downloadItem;
  std::shared_ptr<ui::BarItem> deleteItem;
  std::shared_ptr<ui::BarItem> moreItem;
  std::shared_ptr<ui::BarItem> favoriteItem;

 private:
  ItemSet beingDeleted_;
};
