#include "app/features/feed/ZVFeedDirViewController.h"

#include "app/features/feed/FeedCells.h"
#include "app/features/feed/FeedMenu.h"
#include "app/routes/Folder.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFeed.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace {

constexpr int kGridColumns = 4;
constexpr double kGridSpacing = 2;
constexpr double kGridTop = 10;

}  // namespace

ZVFeedDirViewController::ZVFeedDirViewController(const ZVFeedModel& entry)
    : ZVBaseTypeViewController({.viewTypeKey = "LastDirectoryViewStyle_FeedDetail",
                                .viewOrderKey = "LastDirectoryViewOrder_FeedDetail"}),
      feedID_(entry.feed()->feedID()),
      isGrid_(!entry.isListStyle()),
      isNoteList_(entry.feedDatas().front().as<ZelvarNote>()) {
  shouldUseSearchHeader = false;
  shouldUseLoadingTitleView = true;
  shouldUseYellowBar = true;
  setTitle(entry.formatedSectionTitle());
}

// --- The view ---

void ZVFeedDirViewController::viewDidLoad() {
  ZVBaseTypeViewController::viewDidLoad();
  loadingTitleView()->titleImageButton()->setHidden(true);
  navigationItem()->setRightItem(defaultEditButtonItem());
}

void ZVFeedDirViewController::viewWillAppear(bool animated) {
  ZVBaseTypeViewController::viewWillAppear(animated);
  if (isEditing()) setEditing(false);
}

/// A page that is only presented over this one, such as the folder chooser, needs the selection.
void ZVFeedDirViewController::viewWillDisappear(bool animated) {
  ZVBaseTypeViewController::viewWillDisappear(animated);
  const ui::NavigationController* stack = navigationController();
  if (isEditing() && (!stack || stack->topPage() != this)) setEditing(false);
}

ListViewClass ZVFeedDirViewController::listCellClass() const {
  return isGrid_ ? ListViewClass::of<ZVFeedListImageCell>()
                 : ZVBaseTypeViewController::listCellClass();
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVFeedDirViewController::makeLayout() const {
  const auto layout = ZVBaseTypeViewController::makeLayout();
  if (!isGrid_) return layout;
  layout->setSectionInset({0, kGridTop, 0, 0});
  layout->setItemSpacing(kGridSpacing);
  layout->setLineSpacing(kGridSpacing);
  layout->setColumnCount(kGridColumns);
  return layout;
}

// --- Loading ---

void ZVFeedDirViewController::beginLoadData(bool refresh) {
  if (std::exchange(loading_, true)) return;
  ZVBaseTypeViewController::beginLoadData(refresh);
  fetch(refresh, refresh ? itemCount() : 0);
}

void ZVFeedDirViewController::fetch(bool refresh, size_t count) {
  const auto answered = [=, this](const ZelvarItemList& items, bool hasMore, bool finished,
                                  ZelvarDataFrom source, const platform::Error& error) {
    if (!finished && didReceviedNetworkRespondse_) return;
    // A refresh begins anew with the first page.
    if (finished && !error && hasMore && std::cmp_less(items.size(), count)) {
      return fetch(false, count);
    }
    if (finished) loading_ = false;
    if (error || source == ZelvarDataFrom::network) didReceviedNetworkRespondse_ = true;
    error ? endLoadData(true, error) : showItems(items, hasMore, finished);
  };
  base::shared<ZelvarSDK>()->fetchFeedDetail(feedID_, refresh, platform::onMain(weakly(answered)));
}

void ZVFeedDirViewController::showItems(const ZelvarItemList& items, bool hasMore, bool finished) {
  ListSections sections;
  std::vector<ListHeader> headers;
  const auto add = [&](const QString& title, const auto& list) {
    if (list.isEmpty()) return;
    sections.emplace_back(list.begin(), list.end());
    headers.emplace_back(title);
    if (isSelectAll()) selectedSet().addAll(sections.back());
  };
  add("文件夹", actions::itemsOf<ZelvarDir>(items));
  add("文件", actions::itemsOf<ZelvarFile>(items));
  if (finished) return showSections(std::move(sections), std::move(headers), hasMore);
  showInterimSections(std::move(sections), std::move(headers));
}

// --- Actions ---

void ZVFeedDirViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                       ui::IndexPath path) {
  ZVBaseTypeViewController::didSelectItemAtIndexPath(list, path);
  if (isEditing()) return;
  if (const auto note = itemAt(path).as<ZelvarNote>()) {
    routes::open(*this, route::Note{.note = note});
  } else if (const auto dir = itemAt(path).as<ZelvarDir>()) {
    routes::open(*this, route::Folder{.dirkey = dir->dirkey(), .name = dir->name()});
  }
}

int64_t ZVFeedDirViewController::listCellActionMenus() const {
  return isNoteList_ ? kListActionShare | kListActionDelete
                     : ZVBaseTypeViewController::listCellActionMenus();
}

ZVFeedDirViewController::DropDownBlocks ZVFeedDirViewController::actionBlocksForDropDownWithCell(
    ZVBaseListCollectionViewCell& cell) {
  DropDownBlocks blocks = feed::itemMenu(cell.currentCellItem(), fileActionBlocks());
  blocks.erase(ZVDropDownAction::kJumpToDir);
  return blocks;
}
