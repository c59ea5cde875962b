#include "app/shared/filelist/FileActionsViewController.h"

#include "app/routes/FileInfo.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/shared/actions/ZVUIAddStarFileAction.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/actions/ZVUIMoveFileAction.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/patch/runtime/Stubs.h"

using actions::itemsOf;

namespace {

bool isNote(const ListItem& item) {
  // Most are plain files, and the cast takes longer.
  return typeid(*item.model()) != typeid(ZelvarFile) && item.as<ZelvarNote>();
}

bool areAllStarred(const ItemSet& items) {
  return !items.any([](const ListItem& item) {
    const auto* file = dynamic_cast<const ZelvarFile*>(item.model());
    return file && !file->isStared();
  });
}

}  // namespace

ZelvarItemList FileActionsViewController::selectedItems() {
  ZelvarItemList items;
  for (const ListItem& entry : selectedSet().items()) {
    if (auto item = entry.as<ZelvarItem>()) items << std::move(item);
  }
  return items;
}

void FileActionsViewController::quitParentViewControllerEditMode() {
  if (TabHost* const host = tabHost()) return host->setEditing(false);
  setEditing(false);
}

void FileActionsViewController::checkToolBarEnabled() {
  if (bottomToolBarItems().empty()) return;
  const size_t count = selectedSet().size();
  const bool hasNote = selectedSet().any(isNote);
  const auto enable = [&](const auto& item, bool enabled) {
    if (item) item->setEnabled(count > 0 && enabled);
  };
  enable(deleteItem, true);
  enable(shareItem, true);
  enable(downloadItem, !hasNote);
  enable(moreItem, offersMore(count, hasNote));
  enable(favoriteItem, true);
  if (favoriteItem) favoriteItem->setSelected(count > 0 && areAllStarred(selectedSet()));
}

// --- Changing items ---

void FileActionsViewController::deleteItemAction() {
  PATCHABLE(FileActionsViewController::deleteItemAction);
  const ZelvarItemList items = selectedItems();
  const auto finished = weakly([this, gone = selectedSet().items()](const platform::Error& error) {
    beingDeleted_.removeAll(gone);
    if (!error) return;
    actions::logFailure("删除文件出错！error:", error, kModuleFileManager);
    startLoad(true);  // brings back the rows of what is still there
  });
  const auto willDelete = weakly([this, gone = selectedSet()] {
    shouldRefreshAfterViewAppear = false;
    quitParentViewControllerEditMode();
    beingDeleted_.addAll(gone.items());
    deleteItemInSet(gone, true);
  });
  ZVUIDeleteFilesAction::deleteItems(items, *this, finished, willDelete);
}

void FileActionsViewController::moreItemAction() {
  PATCHABLE(FileActionsViewController::moreItemAction);
  showMoreSheet({{kRenameTitle, [this] { renameItemAction(); }}});
}

void FileActionsViewController::showOrganizeSheet() {
  showMoreSheet({{"移动", [this] { moveItemAction(); }},
                 {kRenameTitle, [this] { renameItemAction(); }},
                 {"共享给好友", [this] {
                    shareDirAction();
                    quitParentViewControllerEditMode();
                  }}});
}

void FileActionsViewController::showMoreSheet(const SheetEntries& entries) {
  const auto sheet = ui::Alert::make({}, {}, ui::AlertStyle::sheet);
  for (const auto& [title, action] : entries) {
    const int button = sheet->addButton(title, ui::AlertButton::normal, weakly(action));
    if (title == kRenameTitle) sheet->setButtonEnabled(button, selectedSet().size() == 1);
  }
  sheet->addCancel("取消");
  sheet->show(this);
}

void FileActionsViewController::renameItemAction() {
  PATCHABLE(FileActionsViewController::renameItemAction);
  const ZelvarItemList items = selectedItems();
  ZVUIRenameFileAction::executeInViewController(*this, items.value(items.size() - 1),
                                                weakly([this](bool success, const QString&) {
                                                  // The item may have gone, though it is selected.
                                                  if (!success) return startLoad(true);
                                                  quitParentViewControllerEditMode();
                                                }));
}

void FileActionsViewController::favoriteItemAction() {
  PATCHABLE(FileActionsViewController::favoriteItemAction);
  const ZelvarFileList files = itemsOf<ZelvarFile>(selectedItems());
  if (!files.isEmpty() && !ZVUIAddStarFileAction::checkNetwork()) return;
  ZVUIAddStarFileAction::starFile(files, !areAllStarred(selectedSet()),
                                  weakly([this] { reloadThumbData(); }));
  quitParentViewControllerEditMode();
  reloadThumbData();
}

// --- Moving ---

void FileActionsViewController::moveItemAction() {
  PATCHABLE(FileActionsViewController::moveItemAction);
  const ZelvarItemList items = selectedItems();
  const ZelvarDirList dirs = itemsOf<ZelvarDir>(items);
  present(UploadChooseDirectoryViewController::inNavigation({
              .delegate = this,
              .confirmTitle = "移动",
              .confirmButtonBadge = static_cast<uint64_t>(items.size()),
              .filterDirsOrFiles = ZelvarItemList(dirs.begin(), dirs.end()),
          }),
          true);
}

void FileActionsViewController::didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                                                 const ZelvarDirPtr& dir) {
  if (ZVUIMoveFileAction::moveItems(selectedItems(), dir->dirkey())) didCancel(chooser);
}

void FileActionsViewController::didCancel(UploadChooseDirectoryViewController& chooser) {
  quitParentViewControllerEditMode();
  selectedSet().clear();
  chooser.dismiss(true);
}

// --- Other screens ---

void FileActionsViewController::fileInfoAction() {
  PATCHABLE(FileActionsViewController::fileInfoAction);
  const auto file = selectedSet().first().as<ZelvarFile>();
  if (!file) return;
  navigationItem()->setBackTitle("");
  routes::open(*this, route::FileInfo{.file = file});
}

void FileActionsViewController::jumpToDirAction() {
  PATCHABLE(FileActionsViewController::jumpToDirAction);
  const auto item = selectedSet().first().as<ZelvarItem>();
  if (!item || item->pdirkey().isEmpty()) return;
  routes::open(*this, route::Folder{
                          .dirkey = item->pdirkey(), .name = item->pdirName(), .inFilesTab = true});
}
