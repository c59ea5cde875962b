#include "app/features/sharedfolders/SharedListViewController.h"

#include "app/features/sharedfolders/SharedFolderCells.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"

namespace {

constexpr const char* kActionCell = "add";
constexpr double kRefreshHeaderHeight = 50;
constexpr double kScrollSeconds = 0.3;

}  // namespace

SharedListViewController::SharedListViewController(Texts texts)
    : ZVBaseTypeViewController({.viewTypeKey = "LastDirectoryViewStyle_ShareDoc",
                                .viewOrderKey = "LastDirectoryViewOrder_ShareDoc"}),
      texts_(std::move(texts)) {
  shouldUseSearchHeader = false;
  shouldUseSlideSelect = false;
  shouldUseLoadingTitleView = true;
  longPressToEditingEnabled = false;
  refreshType = kRefreshTop;
  setHidesBottomBarWhenPushed(true);
}

void SharedListViewController::viewDidLoad() {
  ZVBaseTypeViewController::viewDidLoad();
  collectionView()->registerCell<ZVAddShareGroupCell>(kActionCell);
}

// --- Loading ---

void SharedListViewController::show(ListSections sections, bool finished) {
  if (finished) return showSections(std::move(sections));
  const auto holdsItems = [this](const ListSection& items) {
    return !items.empty() && items.front() != actionMarker_;
  };
  // What is not cached yet is not known to be empty.
  if (!hasData() || std::ranges::any_of(sections, holdsItems)) {
    showInterimSections(std::move(sections));
  }
}

void SharedListViewController::reloadThumbData() {
  ZVBaseTypeViewController::reloadThumbData();
  const size_t actionRows = itemAt({0, 0}) == actionMarker_ ? 1 : 0;
  if (itemCount() == actionRows) showEmptyView();
}

void SharedListViewController::tabBarControllerDidAgainSelected() {
  ui::CollectionView& list = *collectionView();
  const auto header = refreshView(list);
  if ((header && header->isRefreshing()) || delayed_.isPlanned("refresh")) return;
  if (!isVisible()) return startLoad(true);
  const double uncovered = -kRefreshHeaderHeight - list.inset().top();
  if (list.offset().y() > uncovered) list.setOffset({0, uncovered}, true);
  delayed_.later("refresh", kScrollSeconds, [&list] { beginTopRefreshing(list); });
}

// --- Rows ---

ZVEmptyView::Ptr SharedListViewController::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_list"), texts_.empty,
                                         texts_.emptyDetail);
}

ListViewClass SharedListViewController::listCellClass() const {
  return ListViewClass::of<ZVShareDocGroupCell>();
}

ui::CellPtr SharedListViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                             ui::IndexPath path) {
  if (itemAt(path) != actionMarker_) {
    return ZVBaseTypeViewController::cellForItemAtIndexPath(list, path);
  }
  const auto row = list.dequeue<ZVAddShareGroupCell>(kActionCell);
  row->textLabel()->setText(texts_.action);
  return row;
}

void SharedListViewController::didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) {
  itemAt(path) == actionMarker_ ? didSelectAction() : didSelectItem(path);
}
