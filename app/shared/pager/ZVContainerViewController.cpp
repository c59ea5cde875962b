#include "app/shared/pager/ZVContainerViewController.h"

#include "base/Process.h"

namespace {

/// Between two pages; lies beyond the screen's edge while one of them rests.
constexpr double kPageGap = 20;
const std::string kPageCell = "page";

struct Registry {
  PreviewAbilityList abilityList{PreviewAbility::of<ZVPreviewBaseViewController>()};
};

}  // namespace

class ZVContainerViewController::PageCell final : public ui::CollectionCell {
 public:
  ListItem item;
  PreviewPagePtr page;
  size_t itemHash() const override { return item.hash(); }
};

void ZVContainerViewController::registDefaultAbilityList(PreviewAbilityList abilityList) {
  base::shared<Registry>()->abilityList = std::move(abilityList);
}

PreviewAbilityList ZVContainerViewController::defaultAbilityList() {
  return base::shared<Registry>()->abilityList;
}

ListItem ZVContainerViewController::itemObjectAtIndex(int index, const ListSections& planarArray,
                                                      ui::IndexPath* indexPath) {
  for (int section = 0; index >= 0 && section < std::ssize(planarArray); ++section) {
    const ListSection& items = planarArray[section];
    if (index < std::ssize(items)) {
      if (indexPath) *indexPath = {section, index};
      return items[index];
    }
    index -= static_cast<int>(items.size());
  }
  return {};
}

ZVContainerViewController::ZVContainerViewController()
    : collectionView_(std::make_shared<ui::CollectionView>(layout_)) {
  setHidesBottomBarWhenPushed(true);
  setAdjustsScrollInsets(false);
  navigationItem()->setBackTitle("");
}

// --- Appearance ---

void ZVContainerViewController::viewDidLoad() {
  view()->setBackgroundColor(fullScreen_ ? Qt::black : Qt::white);
  view()->setClips(true);
  layout_->setScrollsSideways(true);
  layout_->setLineSpacing(0);
  layout_->setItemSpacing(0);
  collectionView_->setBackgroundColor(Qt::transparent);
  collectionView_->setPaging(true);
  collectionView_->setAlwaysBounceHorizontal(true);
  collectionView_->setShowsIndicators(false);
  collectionView_->registerCell<PageCell>(kPageCell);
  collectionView_->setDataSource(this);
  collectionView_->setDelegate(this);
  view()->insert(collectionView_, 0);
  view()->add(bottomToolBar_);
}

void ZVContainerViewController::viewWillAppear(bool animated) {
  // The first viewer must exist now: it decides on the style of the push.
  viewDidLayoutSubviews();
  ZVTransitionViewController::viewWillAppear(animated);
  barLook_.setNavigationBarTheme(navigationController());
}

void ZVContainerViewController::viewDidAppear(bool) {
  base::postToMain(weakly([this] { closeIfEmpty(); }));
}

void ZVContainerViewController::viewWillDisappear(bool) {
  if (fullScreen_) setFullScreen(false);
  barLook_.restorePreviousNavigationBarTheme();
}

void ZVContainerViewController::viewDidDisappear(bool) {
  if (!isMovingFromParent()) return;
  // An opener may keep the container; its viewers must stop all the same.
  isLoaded_ = false;
  currentPage_ = nullptr;
  for (const ui::CellPtr& cell : collectionView_->visibleCells()) {
    didEndDisplayingCell(*collectionView_, *cell, {});
  }
}

void ZVContainerViewController::viewDidLayoutSubviews() {
  placeBars();
  const QRectF frame = view()->bounds().adjusted(0, 0, kPageGap, 0);
  if (!parent() || (isLoaded_ && frame == collectionView_->frame())) return;
  isLoaded_ = false;
  collectionView_->setFrame(frame);
  layout_->setItemSize(frame.size());
  loadPages(index_);
}

// --- Items ---

int ZVContainerViewController::itemCount() {
  const auto source = dataSource_.lock();
  return source ? source->numberOfItemsInContainerViewController(*this) : 0;
}

ListItem ZVContainerViewController::itemAt(int index) {
  const auto source = dataSource_.lock();
  if (!source || index >= itemCount()) return {};
  return source->previewItemAtIndexPath(*this, {0, index});
}

int ZVContainerViewController::indexOfCurrentItem() {
  if (itemAt(index_) == currentItem_) return index_;
  for (int index = 0, count = itemCount(); index < count; ++index) {
    if (itemAt(index) == currentItem_) return index;
  }
  return index_;
}

void ZVContainerViewController::setCurrentPreviewItemIndex(int index) {
  if (isLoaded_) return loadPages(index);
  index_ = index;
}

void ZVContainerViewController::reloadData() {
  if (!isLoaded_) return;
  const int previous = index_;
  loadPages(indexOfCurrentItem());
  if (currentItem_) tellDelegate(previous);
  closeIfEmpty();
}

void ZVContainerViewController::closeIfEmpty() {
  ui::NavigationController* navigation = navigationController();
  if (navigation && navigation->topPage() == this && itemCount() == 0) navigation->pop(true);
}

// --- Pages ---

void ZVContainerViewController::loadPages(int index) {
  index = std::clamp(index, 0, std::max(itemCount() - 1, 0));
  isLoaded_ = false;
  currentPage_ = nullptr;
  // The offset moves while there are no cells, or viewers would be made for items on the way.
  collectionView_->reload();
  collectionView_->setOffset({index * collectionView_->width(), 0});
  collectionView_->layoutNow();
  isLoaded_ = true;
  makeCurrent(index);
}

int ZVContainerViewController::numberOfItemsInSection(ui::CollectionView&, int) {
  return itemCount();
}

ui::CellPtr ZVContainerViewController::cellForItemAtIndexPath(ui::CollectionView& pages,
                                                              ui::IndexPath path) {
  const auto cell = pages.dequeue<PageCell>(kPageCell);
  cell->item = itemAt(path.item);
  cell->page = cell->item ? viewers_.viewControllerWithItem(cell->item) : nullptr;
  if (const PreviewPagePtr page = cell->page) {
    addChild(page);
    page->view()->setResizing(ui::kFixed);
    page->view()->setFrame(view()->bounds());
    page->setBarInsets({0, barInsets().top(), 0, bottomToolBar_->height()});
    page->setFullScreen(fullScreen_);
    page->setPreviewItem(cell->item);
    cell->contentView()->add(page->view());
  }
  return cell;
}

void ZVContainerViewController::didEndDisplayingCell(ui::CollectionView&, ui::CollectionCell& cell,
                                                     ui::IndexPath) {
  auto& pageCell = static_cast<PageCell&>(cell);
  pageCell.item = {};
  const PreviewPagePtr page = std::exchange(pageCell.page, nullptr);
  if (!page) return;
  page->removeFromParent();
  page->setPreviewItem({});
  // Not at once: a viewer may have caused this itself and still be running.
  base::postToMain([page] {});
  viewers_.recycle(page);
}

/// The opener may have loaded more items, or others, since the last page turn.
void ZVContainerViewController::willBeginDragging(ui::ScrollView&) {
  if (itemCount() == collectionView_->numberOfItems(0) && itemAt(index_) == currentItem_) return;
  reloadData();
  collectionView_->restartDrag();
}

void ZVContainerViewController::didScroll(ui::ScrollView&) {
  if (!isLoaded_) return;
  const auto nearest = std::lround(collectionView_->offset().x() / collectionView_->width());
  const int last = std::max(collectionView_->numberOfItems(0) - 1, 0);
  const int index = std::clamp(static_cast<int>(nearest), 0, last);
  if (index == index_) return;
  const int previous = index_;
  makeCurrent(index);
  tellDelegate(previous);
}

void ZVContainerViewController::makeCurrent(int index) {
  const auto cell = std::static_pointer_cast<PageCell>(collectionView_->cellAt({0, index}));
  const PreviewPagePtr page = cell ? cell->page : nullptr;
  index_ = index;
  currentItem_ = cell ? cell->item : ListItem();
  currentPage_ = page;
  applyStyle();
  renewTap();
  if (page) {
    if (fullScreen_ && !page->isFullScreenModeEnabled()) setFullScreen(false);
    if (page->isFullScreen() != fullScreen_) page->setFullScreen(fullScreen_);
    page->willShowInContainerViewController(*this, *tap_);
  }
  reloadBars();
  if (page) page->willDisplay();
}

/// One for each page: the old one may wait for the double tap of a viewer that has left.
void ZVContainerViewController::renewTap() {
  if (tap_) collectionView_->removeGesture(tap_.get());
  tap_ = std::make_shared<ui::TapGesture>();
  tap_->addTarget(weakly([this](ui::Gesture&) {
    if (currentPage_ && currentPage_->isFullScreenModeEnabled()) setFullScreen(!fullScreen_);
  }));
  collectionView_->addGesture(tap_);
}

void ZVContainerViewController::tellDelegate(int previousIndex) {
  const auto delegate = delegate_.lock();
  if (delegate) delegate->scrollFromIndex(*this, previousIndex, index_, ListItem(currentItem_));
}

// --- Transitions ---

void ZVContainerViewController::setDefaultStyle(unsigned style) {
  defaultStyle_ = style;
  applyStyle();
}

void ZVContainerViewController::applyStyle() {
  const unsigned supported = currentPage_ ? currentPage_->zvTransitionAnimationStyle() : ~0u;
  ZVTransitionViewController::setZvTransitionAnimationStyle(defaultStyle_ & supported);
}

std::shared_ptr<ui::ImageView> ZVContainerViewController::transitionSourceImageView() {
  if (fullScreen_) setFullScreen(false);
  return currentPage_ ? currentPage_->transitionImageView() : nullptr;
}

/// Where the viewer really shows the picture, so that nothing jumps when the flying one goes.
QRectF ZVContainerViewController::transitionDestinationImageViewFrame() {
  const auto picture = currentPage_ ? currentPage_->transitionImageView() : nullptr;
  const ui::View& shown = picture && picture->image() ? *picture : *view();
  return shown.convert(shown.bounds(), nullptr);
}
