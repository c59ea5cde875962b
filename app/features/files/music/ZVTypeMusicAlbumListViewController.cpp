#include "app/features/files/music/ZVTypeMusicAlbumListViewController.h"

#include "app/features/files/music/ZVTypeMusicViewController.h"

ZVTypeMusicAlbumListViewController::ZVTypeMusicAlbumListViewController(const MusicGroup& group)
    : ZVDirectoryViewController(std::make_shared<ZelvarDir>(),
                                ZVTypeMusicViewController::traits(31007, 31008)),
      name_(group.name()),
      grouping_(group.isAlbum() ? MusicGrouping::album : MusicGrouping::singer) {
  setTitle(name_);
}

void ZVTypeMusicAlbumListViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  loadCategory(Category::music, refresh,
               [grouping = grouping_, name = name_](const ZelvarFileList& songs) {
                 for (const auto& group : MusicGroup::group(songs, grouping)) {
                   if (group->name() == name) return ListLoader::sectionsOf(group->songs());
                 }
                 return ListLoader::Content();
               });
}

QString ZVTypeMusicAlbumListViewController::footerViewText() const {
  return QString("%1个音乐文件").arg(itemCount());
}
