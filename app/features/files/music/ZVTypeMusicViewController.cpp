#include "app/features/files/music/ZVTypeMusicViewController.h"

#include "app/features/files/ZVTypeFrameViewController.h"
#include "app/features/files/categories/FilterStrip.h"
#include "app/features/files/music/ZVTypeMusicAlbumListViewController.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kBesideSegments = 100;

}  // namespace

BrowserListTraits ZVTypeMusicViewController::traits(int64_t tapCode, int64_t menuCode) {
  return {"img_empty_music", "音乐列表为空", "从电脑上传音乐，手机上也可以播放", tapCode, menuCode};
}

ZVTypeMusicViewController::ZVTypeMusicViewController()
    : BrowserListViewController(traits(31029, 31030)) {
  setTopStrip(std::make_shared<FilterStrip>(
      QStringList{"时间", "歌手", "专辑"},
      (ui::Screen::main().size().width() - kBesideSegments) / 3,
      weakly([this](int index) { switchContent(static_cast<MusicGrouping>(index)); })));
  topIndent = FilterStrip::kHeight;
}

void ZVTypeMusicViewController::switchContent(MusicGrouping grouping) {
  grouping_ = grouping;
  longPressToEditingEnabled = isEditable();
  quitParentViewControllerEditMode();
  if (auto* frame = dynamic_cast<ZVTypeFrameViewController*>(parent())) frame->updateEditButton();
  hideRefreshView();
  startLoad(true);
}

void ZVTypeMusicViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  loadCategory(Category::music, refresh, [grouping = grouping_](const ZelvarFileList& songs) {
    if (grouping == MusicGrouping::time) return ListLoader::sectionsOf(songs);
    return ListLoader::sectionsOf(MusicGroup::group(songs, grouping));
  });
}

QString ZVTypeMusicViewController::footerViewText() const {
  constexpr const char* kFormats[] = {"%1首音乐", "%1个歌手", "%1张专辑"};
  return QString(kFormats[static_cast<int>(grouping_)]).arg(itemCount());
}

ui::CellPtr ZVTypeMusicViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                              ui::IndexPath path) {
  const ui::CellPtr cell = BrowserListViewController::cellForItemAtIndexPath(list, path);
  auto* const row = dynamic_cast<ZVBaseListCollectionViewCell*>(cell.get());
  if (row && itemAt(path).as<MusicGroup>()) row->setActionView(nullptr);
  return cell;
}

std::optional<QSizeF> ZVTypeMusicViewController::sizeForItemAtIndexPath(ui::CollectionView&,
                                                                        ui::IndexPath path) {
  if (viewType() != ListViewType::thumbnails || !itemAt(path).as<MusicGroup>()) return {};
  return currentLayout()->itemSize() + QSizeF(0, ZVAlbumGridCollectionViewCell::kDetailHeight);
}

void ZVTypeMusicViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                         ui::IndexPath path) {
  const auto group = itemAt(path).as<MusicGroup>();
  if (!group) return BrowserListViewController::didSelectItemAtIndexPath(list, path);
  navigationController()->push(std::make_shared<ZVTypeMusicAlbumListViewController>(*group), true);
  reportTap();
}
