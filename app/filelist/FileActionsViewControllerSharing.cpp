// The actions that hand items on, and the drop-down menu of a row.
#include "app/filelist/FileActionsViewController.h"

void FileActionsViewController::shareItemAction() {
  shareItems(selectedItems());
}

// TODO: these wait for app/share and app/tasks.
void FileActionsViewController::shareItems(const ZelvarItemList&) {}
void FileActionsViewController::downloadItemAction() {}
void FileActionsViewController::openInAction() {}
void FileActionsViewController::shareDirAction() {}
FileActionsViewController::DropDownBlocks
FileActionsViewController::actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell&) {
  return {};
}
void FileActionsViewController::didClickedDropDownButton(ZVBaseListCollectionViewCell&,
                                                         ui::Button&) {}
