#include "app/features/files/music/ZVTypeMusicAlbumListViewController.h"

#include "app/features/files/music/ZVTypeMusicViewController.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"

ZVTypeMusicAlbumListViewController::ZVTypeMusicAlbumListViewController(const QString& title,
                                                                       ZelvarFileList songs)
    : ZVDirectoryViewController(std::make_shared<ZelvarDir>(),
                                ZVTypeMusicViewController::traits(31007, 31008)),
      musicFileList_(std::move(songs)) {
  setTitle(title);
}

void ZVTypeMusicAlbumListViewController::beginLoadData(bool) {
  showSections(ListLoader::sectionsOf(musicFileList_).sections);
}

void ZVTypeMusicAlbumListViewController::removeWithRemoveObjects(const ListSection& items) {
  ItemSet gone;
  gone.addAll(items);
  musicFileList_.removeIf([&](const ZelvarFilePtr& song) { return gone.contains(song); });
  ZVDirectoryViewController::removeWithRemoveObjects(items);
}

QString ZVTypeMusicAlbumListViewController::footerViewText() const {
  return QString("%1个音乐文件").arg(itemCount());
}

// --- Actions. No reload brings their results, so they change the songs themselves. ---

void ZVTypeMusicAlbumListViewController::didPressedListActionView(ZVBaseListActionView& view,
                                                                  int64_t menuItem) {
  if (menuItem == kListActionRename) return rename(closeActionView());
  ZVDirectoryViewController::didPressedListActionView(view, menuItem);
}

void ZVTypeMusicAlbumListViewController::renameItemAction() {
  const ZelvarItemList songs = selectedItems();
  rename(songs.value(songs.size() - 1));
}

void ZVTypeMusicAlbumListViewController::rename(const ZelvarItemPtr& song) {
  if (!song) return;
  const auto renamed = weakly([this, song](bool success, const QString& name) {
    if (!success) return;
    setEditing(false);
    song->setName(name);
    startLoad(true);
  });
  ZVUIRenameFileAction::executeInViewController(*this, song, renamed);
}

void ZVTypeMusicAlbumListViewController::didConfirmChoose(
    UploadChooseDirectoryViewController& chooser, const ZelvarDirPtr& dir) {
  const ZelvarItemPtr song = selectedItems().value(0);
  if (!song) return didCancel(chooser);
  moveItems({song}, song->pdirkey(), dir->dirkey(), chooser,
            [song, dir](const platform::Error& error) {
              if (!error) song->setPdirkey(dir->dirkey());
            });
}
