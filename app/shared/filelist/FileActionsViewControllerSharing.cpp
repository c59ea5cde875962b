// The actions that hand items on, and the drop-down menu of a row.
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/ZVUIDownloadAction.h"
#include "app/shared/filelist/FileActionsViewController.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/ZVUIOpenTypeAction.h"
#include "app/shared/share/ZVUIShareDirAction.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"
#include "sdk/patch/runtime/Stubs.h"

void FileActionsViewController::shareItemAction() {
  PATCHABLE(FileActionsViewController::shareItemAction);
  shareItems(selectedItems());
}

void FileActionsViewController::shareItems(const ZelvarItemList& items) {
  ZVShareManager::sharedInstance()->showShareViewController(items, weakly([this](bool success) {
                                                              if (success)
                                                                quitParentViewControllerEditMode();
                                                            }));
}

void FileActionsViewController::downloadItemAction() {
  PATCHABLE(FileActionsViewController::downloadItemAction);
  ZVUIDownloadAction::downloadFiles(selectedItems(), *this);
  quitParentViewControllerEditMode();
}

void FileActionsViewController::openInAction() {
  PATCHABLE(FileActionsViewController::openInAction);
  const auto file = selectedSet().first().as<ZelvarFile>();
  if (!file) return;
  if (ZVLocalFileManager::hasLocalFile(*file)) {
    return ZVUIOpenTypeAction::sharedInstance()->executeInViewController(*this, file);
  }
  const auto download = [this, file] {
    selectOnly(file);
    downloadItemAction();
    selectedSet().clear();
  };
  ui::Question{.title = "下载后才能用其他应用打开", .button = "下载"}.ask(weakly(download), this);
}

void FileActionsViewController::shareDirAction() {
  PATCHABLE(FileActionsViewController::shareDirAction);
  const ZelvarItemList items = selectedItems();
  const ZelvarDirList dirs = actions::itemsOf<ZelvarDir>(items);
  const ZelvarFileList files = actions::itemsOf<ZelvarFile>(items);
  QByteArray source = files.isEmpty() ? QByteArray() : files.first()->pdirkey();
  if (source.isEmpty() && !dirs.isEmpty()) source = dirs.first()->pdirkey();
  ZVUIShareDirAction::copyShareAlbumDirFileFromZelvar(dirs, files, source, *this);
}

// --- The drop-down menu ---

void FileActionsViewController::selectOnly(const ListItem& item) {
  selectedSet().clear();
  selectedSet().add(item);
}

FileActionsViewController::DropDownBlocks
FileActionsViewController::actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell&) {
  return fileActionBlocks();
}

FileActionsViewController::DropDownBlocks FileActionsViewController::fileActionBlocks() {
  using Menu = ZVDropDownAction;
  using List = FileActionsViewController;
  const auto run = [this](void (List::*action)()) { return weakly(std::bind_front(action, this)); };
  return {
      {Menu::kDownload, run(&List::downloadItemAction)},
      {Menu::kShareWithFriends, run(&List::shareDirAction)},
      {Menu::kFileInfo, run(&List::fileInfoAction)},
      {Menu::kMove, run(&List::moveItemAction)},
      {Menu::kDelete, run(&List::deleteItemAction)},
      {Menu::kStar, run(&List::favoriteItemAction)},
      {Menu::kOpenWith, run(&List::openInAction)},
      {Menu::kJumpToDir, run(&List::jumpToDirAction)},
      {Menu::kRename, run(&List::renameItemAction)},
  };
}

void FileActionsViewController::didClickedDropDownButton(ZVBaseListCollectionViewCell& cell,
                                                         ui::Button&) {
  showDropDownMenu(cell.currentCellItem(), actionBlocksForDropDownWithCell(cell));
}

void FileActionsViewController::showDropDownMenu(const ListItem& item, DropDownBlocks blocks) {
  selectOnly(item);
  const auto closed = weakly([this](bool, int key) {
    if (key != ZVDropDownAction::kMove) selectedSet().clear();  // the chooser still needs it
  });
  ZVDropDownAction::actionWithBlockDict(std::move(blocks))
      .showActionFromController(this, item.as<ZelvarItem>(), closed);
}
