#include "app/features/settings/ZVFavouriteViewController.h"

#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarNote.h"

using platform::Error;

ZVFavouriteViewController::ZVFavouriteViewController()
    : ZVBaseTypeViewController({"FavouriteLastTypeViewType", "FavouriteLastTypeViewOrder"}) {
  shouldUseSearchHeader = false;
  shouldUseLoadingTitleView = true;
  longPressToEditingEnabled = false;
  setHidesBottomBarWhenPushed(true);
  setTitle("收藏夹");
}

void ZVFavouriteViewController::viewDidLoad() {
  ZVBaseTypeViewController::viewDidLoad();
  const ui::NavigationController* const stack = navigationController();
  if (!stack || stack->pages().size() != 1) return;
  navigationItem()->setRightItem(
      ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { dismiss(true); })));
}

void ZVFavouriteViewController::beginLoadData(bool refresh) {
  ZVBaseTypeViewController::beginLoadData(refresh);
  starFiles_.isLoading = starNotes_.isLoading = true;
  failure_ = {};
  const auto receive = weakly(
      [this, load = ++load_](Source* source, const auto& items, bool finished, const Error& error) {
        if (load == load_) didReceive(*source, {items.begin(), items.end()}, finished, error);
      });
  const auto& sdk = base::shared<ZelvarSDK>();
  sdk->fetchStarFileList(
      platform::onMain([receive, source = &starFiles_](const ZelvarFileList& files, bool,
                                                       bool finished, auto, const Error& error) {
        receive(source, files, finished, error);
      }));
  sdk->fetchStarNoteList(platform::onMain(
      [receive, source = &starNotes_](const ZelvarNoteList& notes, const Error& error) {
        receive(source, notes, true, error);
      }));
}

void ZVFavouriteViewController::didReceive(Source& source, ListSection items, bool finished,
                                           const Error& error) {
  if (finished || error) source.isLoading = false;
  if (error) {
    failure_ = error;
  } else {
    source.items = std::move(items);
  }
  ListSection all = starFiles_.items;
  all.insert(all.end(), starNotes_.items.begin(), starNotes_.items.end());
  ListSections sections;
  if (!all.empty()) sections.push_back(std::move(all));
  if (!isLoading() && !failure_) return showSections(std::move(sections));
  showInterimSections(std::move(sections));
  if (!isLoading()) endLoadData(false, failure_);
}

ZVEmptyView::Ptr ZVFavouriteViewController::makeEmptyView() {
  if (isLoading()) return nullptr;
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_favorites"), "收藏为空",
                                         "收藏文件在这里查看");
}

ui::CellPtr ZVFavouriteViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                              ui::IndexPath path) {
  const ui::CellPtr cell = ZVBaseTypeViewController::cellForItemAtIndexPath(list, path);
  auto* const row = dynamic_cast<ZVBaseListCollectionViewCell*>(cell.get());
  const auto file = itemAt(path).as<ZelvarFile>();
  if (!row || !file) return cell;
  row->iconView()->setHidden(true);
  const QString time = formatedShowTime(static_cast<double>(file->starTime() / 1000));
  const QString size = formatFileSize(static_cast<int64_t>(file->size()));
  row->detailTextLabel()->setText(isNote(*file) ? time : time + "   " + size);
  return cell;
}

void ZVFavouriteViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                         ui::IndexPath path) {
  reportTouch(33009);
  ZVBaseTypeViewController::didSelectItemAtIndexPath(list, path);
  if (const auto note = itemAt(path).as<ZelvarNote>()) routes::open(*this, route::Note{note});
}
