// The data, the list's questions, loading and bars. Edit mode is in
// ZVCollectionViewControllerEditing.cpp; zoom, fast scroll and search are in
// ZVCollectionViewControllerScrolling.cpp.
#include "app/shared/screens/list/ZVCollectionViewController.h"

#include <algorithm>

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/screens/ZVOrientationManager.h"
#include "app/shared/screens/list/FastScroller.h"
#include "app/shared/screens/list/GridZoom.h"
#include "app/shared/screens/list/ListPreview.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "base/Executor.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/model/ZelvarNote.h"
#include "sdk/patch/runtime/Stubs.h"

using ui::IndexPath;

namespace {

constexpr double kSearchHeaderHeight = 44;
constexpr double kToolBarHeight = 44;
/// What a tab bar covers: the end of the list stays in place when one bar replaces the other.
constexpr double kToolBarRoom = 49;
constexpr double kLoadMoreAhead = 10;
constexpr double kErrorShownSeconds = 1;
const ListHeader kNoHeader = QStringLiteral(" ");
constexpr uint32_t kPlaceholderColors[] = {0xDEE2E9, 0xD4DAE5, 0xCAD2E2, 0xBEC5D5};

/// Runs through the colours along one line and back along the next.
QColor placeholderColor(int item, int columns) {
  columns = std::max(columns, 1);
  const int place = item % (2 * columns);
  const int color = place < columns ? place : 2 * columns - 1 - place;
  return ui::rgb(kPlaceholderColors[color % 4]);
}

/// Gives the places where they stood.
std::vector<int> takeOut(const ItemSet& items, ListSection& section) {
  std::vector<int> places;
  int place = 0;
  std::erase_if(section, [&](const ListItem& item) {
    const bool goes = items.contains(item);
    if (goes) places.push_back(place);
    ++place;
    return goes;
  });
  return places;
}

}  // namespace

ZVCollectionViewController::ZVCollectionViewController()
    : preview_(std::make_shared<ListPreview>(*this)) {}

ZVCollectionViewController::~ZVCollectionViewController() {
  if (collectionView_) collectionView_->setScrollEnabled(false);
  // Freeing 100,000 models would hold up the sign-out.
  platform::Queue::global().async([models = std::move(sectionArray_)] {});
}

// --- The view ---

void ZVCollectionViewController::viewDidLoad() {
  collectionView_ =
      view()->add(std::make_shared<ui::CollectionView>(makeLayout(), view()->bounds()));
  collectionView_->setResizing(ui::kFills);
  collectionView_->setAlwaysBounceVertical(true);
  for (const ListViewClass& known :
       {cellClass(), headerClass(), ListViewClass::of<ZVCollectionResuableFooterView>()}) {
    collectionView_->registerCell(known.name, known.make);
  }
  configThumbViewController();
  collectionView_->setDataSource(this);
  collectionView_->setDelegate(this);

  observer_.observe(kZVOrientationChangedNotification, [this](const platform::Notification&) {
    orientationRotated();
    refreshLayout();
  });
  observer_.observe(kZVWillOpenUrlPage, [this](const platform::Notification&) {
    if (isEditing()) setEditing(false);
  });
}

void ZVCollectionViewController::configThumbViewController() {
  const int known = topEmptySectionCount;
  if (shouldUseSearchHeader) {
    topEmptySectionCount = std::max(topEmptySectionCount, 1);
    topIndent += kSearchHeaderHeight;
  }
  // Data that came before the view was made has no room for the search field yet.
  const auto missing = [&](bool isEmpty) {
    return isEmpty ? topEmptySectionCount : topEmptySectionCount - known;
  };
  sectionArray_.insert(sectionArray_.begin(), missing(sectionArray_.empty()), ListSection());
  headersArray_.insert(headersArray_.begin(), missing(headersArray_.empty()), kNoHeader);
  if (shouldUseSlideSelect) addSlideSelection();
  if (shouldUseZoomPinch) addGridZoom();
  if (!shouldUseLoadingTitleView) return;
  loadingTitleView_ = std::make_shared<LoadingTitleView>(title());
  navigationItem()->setTitleView(loadingTitleView_);
}

void ZVCollectionViewController::viewWillAppear(bool animated) {
  ViewController::viewWillAppear(animated);
  reloadThumbDataToViewWillAppear();
}

void ZVCollectionViewController::viewDidAppear(bool animated) {
  ViewController::viewDidAppear(animated);
  if (isMovingToParent()) reloadThumbDataToViewDidAppear();
  if (indicatorSliderStyle != IndicatorSliderStyle::none && !fastScroller_) addIndicatorSlider();
  if (!(refreshType & kRefreshTop)) return;
  addTopRefreshViewWithDidRefreshBlock(*collectionView_, weakly([this](UWRefreshView&) {
    const auto* spinner = titleLoadingView();
    if (!spinner || !spinner->isAnimating()) startLoad(true);
  }));
}

void ZVCollectionViewController::viewDidLayoutSubviews() {
  scrollPastTop();
}

ZVCollectionViewFlowLayout* ZVCollectionViewController::currentLayout() const {
  if (!collectionView_) return nullptr;
  return dynamic_cast<ZVCollectionViewFlowLayout*>(&collectionView_->collectionLayout());
}

void ZVCollectionViewController::refreshLayout() {
  if (!collectionView_) return;
  const QPointF offset = collectionView_->offset();
  collectionView_->setLayout(makeLayout(), false, weakly([this](bool) { reloadThumbData(); }));
  // The list keeps its first cell in place, which at the top would scroll the first header away.
  if (offset.y() <= pastTop()) collectionView_->setOffset(offset);
}

double ZVCollectionViewController::contentPostionY() const {
  ui::NavigationController* navigation = navigationController();
  return (navigation ? navigation->bar().height() : 0) + ui::Screen::main().statusBarHeight();
}

// --- The data ---

void ZVCollectionViewController::setSectionArray(const ListSections& sections) {
  if (&sections == &sectionArray_) return;
  editSections([&](ListSections& data) { data = sections; });
}

void ZVCollectionViewController::sectionsWillChange() {
  ++sectionsVersion_;
  if (slideSelection_) slideSelection_->end();  // its range means other items now
}

void ZVCollectionViewController::editSections(const std::function<void(ListSections&)>& edit) {
  sectionsWillChange();
  ListSections data = std::exchange(sectionArray_, {});
  data.erase(data.begin(),
             data.begin() + std::min<ptrdiff_t>(topEmptySectionCount, std::ssize(data)));
  edit(data);
  data.insert(data.begin(), topEmptySectionCount, ListSection());
  sectionArray_ = std::move(data);
}

void ZVCollectionViewController::setHeadersArray(const std::vector<ListHeader>& headers) {
  if (&headers == &headersArray_) return;
  headersArray_.assign(topEmptySectionCount, kNoHeader);
  headersArray_.insert(headersArray_.end(), headers.begin(), headers.end());
}

size_t ZVCollectionViewController::itemCount() const {
  size_t count = 0;
  for (const ListSection& section : sectionArray_) count += section.size();
  return count;
}

ListSection ZVCollectionViewController::itemArray() const {
  ListSection items;
  items.reserve(itemCount());
  for (const ListSection& section : sectionArray_) {
    items.insert(items.end(), section.begin(), section.end());
  }
  return items;
}

ListItem ZVCollectionViewController::itemAt(IndexPath path) const {
  const bool known = path.isValid() && path.section < sectionCount() &&
                     path.item < static_cast<int>(sectionArray_[path.section].size());
  return known ? sectionArray_[path.section][path.item] : ListItem();
}

void ZVCollectionViewController::removeSectionDatas(const std::set<int>& sections) {
  sectionsWillChange();
  for (auto section = sections.rbegin(); section != sections.rend(); ++section) {
    if (*section < 0) continue;
    if (*section < sectionCount()) sectionArray_.erase(sectionArray_.begin() + *section);
    if (*section < static_cast<int>(headersArray_.size())) {
      headersArray_.erase(headersArray_.begin() + *section);
    }
  }
}

void ZVCollectionViewController::deleteItemInSet(const ItemSet& items, bool animated) {
  if (items.isEmpty()) return;
  sectionsWillChange();
  ui::CollectionView::Batch gone;
  for (int section = 0; section < sectionCount(); ++section) {
    const std::vector<int> places = takeOut(items, sectionArray_[section]);
    if (!places.empty() && sectionArray_[section].empty()) {
      gone.deletedSections.insert(section);
      continue;
    }
    for (const int place : places) gone.deletedItems.insert({section, place});
  }
  removeSectionDatas(gone.deletedSections);
  const int deletedSections = static_cast<int>(gone.deletedSections.size());
  const bool moves =
      !gone.deletedItems.empty() ||
      (deletedSections > 0 && deletedSections < sectionCount() - topEmptySectionCount);
  if (!collectionView_) return;
  const bool wasPast = collectionView_->offset().y() >= pastTop();
  const auto deleted = weakly([this, wasPast](bool) {
    reloadThumbData();
    collectionView_->layoutNow();
    // What is left may be too short to rest there, and would show half of the search field.
    if (wasPast && collectionView_->offset().y() < pastTop()) scrollToTop();
  });
  if (animated && moves) return collectionView_->update(gone, deleted);
  deleted(true);
}

// --- The list's questions ---

int ZVCollectionViewController::numberOfSections(ui::CollectionView&) {
  const bool hasFooterSection = hasMore_ && (refreshType & kRefreshBottom);
  return sectionCount() + (hasFooterSection ? 1 : 0);
}

int ZVCollectionViewController::numberOfItemsInSection(ui::CollectionView&, int section) {
  return section < sectionCount() ? static_cast<int>(sectionArray_[section].size()) : 0;
}

ui::CellPtr ZVCollectionViewController::cellForItemAtIndexPath(ui::CollectionView&,
                                                               IndexPath path) {
  return cellForItemAtIndexPath(path, cellClass().name);
}

std::shared_ptr<ZVCollectionViewCell> ZVCollectionViewController::cellForItemAtIndexPath(
    IndexPath path, const std::string& className) {
  auto cell = collectionView_->dequeue<ZVCollectionViewCell>(className);
  if (!cell) return nullptr;
  const auto* layout = currentLayout();
  cell->imageView()->setBackgroundColor(
      placeholderColor(path.item, layout ? layout->columnCount() : 1));
  cell->imageView()->setZooming(gridZoom_ && gridZoom_->isZooming());
  cell->setDelegate(this);
  cell->setLoadImageDelay(isScrolledFast());
  const ListItem item = itemAt(path);
  cell->setCurrentCellItem(item);
  cell->setEditing(isEditing());
  cell->setCheckTakesTouches(selectedUseCheckButton);
  cell->setChecked(selectedSet_.contains(item));
  cell->setLongPressGestureEnabled(longPressToEditingEnabled);
  return cell;
}

void ZVCollectionViewController::willDisplayCell(ui::CollectionView&, ui::CollectionCell& cell,
                                                 IndexPath) {
  if (auto* own = dynamic_cast<ZVCollectionViewCell*>(&cell)) own->willDisplay();
}

void ZVCollectionViewController::didEndDisplayingCell(ui::CollectionView&, ui::CollectionCell& cell,
                                                      IndexPath) {
  if (auto* own = dynamic_cast<ZVCollectionViewCell*>(&cell)) own->didEndDisplay();
}

ui::CellPtr ZVCollectionViewController::viewForElement(ui::CollectionView&, ui::ElementKind kind,
                                                       IndexPath path) {
  if (kind == ui::ElementKind::footer) {
    return isLastSectionAndHaveBottomRefresh(path.section) ? footer() : nullptr;
  }
  if (path.section == 0 && shouldUseSearchHeader && hasData()) return searchHeader();
  if (path.section < topEmptySectionCount) return nullptr;
  auto header = collectionView_->dequeue<ZVCollectionResuableHeaderView>(headerClass().name);
  if (!header) return nullptr;
  header->setEditing(isEditing());
  header->setDelegate(this);
  header->setSelected(isCurrentSectionAllSelected(path.section));
  if (path.section < static_cast<int>(headersArray_.size())) {
    header->setCurrentHeaderItem(headersArray_[path.section]);
  }
  return header;
}

ui::CellPtr ZVCollectionViewController::searchHeader() {
  if (!searchHeader_) {
    searchHeader_ = std::make_shared<ZVReusableSearchHeader>();
    searchHeader_->setDelegate(this);
  }
  searchHeader_->setEditing(isEditing());
  return searchHeader_;
}

ui::CellPtr ZVCollectionViewController::footer() {
  auto footer = collectionView_->dequeue<ZVCollectionResuableFooterView>(
      ListViewClass::of<ZVCollectionResuableFooterView>().name);
  bottomRefreshReusableView_ = footer;
  if (hasMore_ && hasData()) {
    footer->setText("加载中");
  }
  // After a failure nothing loads until it is asked for again.
  if (hasMore_ && hasData() && !hasLoadFailed()) {
    footer->startAnimating();
    // It also comes into sight when entries go, or when the list follows a preview. A finger and
    // the handle ask when they let go.
    const bool isPulled = collectionView_->isDragging() || isScrolledFast();
    if (!isPulled) base::postToMain(weakly([this] { loadNextPageIfShort(); }));
  } else {
    footer->stopAnimating();
  }
  return footer;
}

std::optional<QSizeF> ZVCollectionViewController::headerSizeForSection(ui::CollectionView&,
                                                                       int section) {
  if (section == 0 && shouldUseSearchHeader && hasData()) {
    return QSizeF(ui::Screen::main().size().width(), kSearchHeaderHeight);
  }
  const bool hasHeader =
      section >= topEmptySectionCount && section < static_cast<int>(headersArray_.size());
  const auto* layout = currentLayout();
  return hasHeader && layout ? layout->headerSize() : QSizeF(0, 0);
}

std::optional<QSizeF> ZVCollectionViewController::footerSizeForSection(ui::CollectionView&,
                                                                       int section) {
  const auto* layout = currentLayout();
  return isLastSectionAndHaveBottomRefresh(section) && layout ? layout->footerSize() : QSizeF(0, 0);
}

std::optional<QMarginsF> ZVCollectionViewController::insetForSection(ui::CollectionView&,
                                                                     int section) {
  const auto* layout = currentLayout();
  return section >= topEmptySectionCount && layout ? layout->sectionInset() : QMarginsF();
}

bool ZVCollectionViewController::isLastSectionAndHaveBottomRefresh(int section) const {
  return (refreshType & kRefreshBottom) && hasData() &&
         section == collectionView_->numberOfSections() - 1;
}

// --- Loading ---

XKActivityIndicatorView* ZVCollectionViewController::titleLoadingView() const {
  return loadingTitleView_ ? loadingTitleView_->titleLoadingView().get() : nullptr;
}

bool ZVCollectionViewController::isBottomRefreshing() const {
  const auto footer = bottomRefreshReusableView_.lock();
  return footer && footer->isAnimating();
}

void ZVCollectionViewController::startLoad(bool refresh) {
  const auto owner = [this] { return patch::ownerOf(*this); };
  patch::send<&ZVCollectionViewController::beginLoadData>(*this, owner, refresh);
}

void ZVCollectionViewController::beginLoadData(bool refresh) {
  if (!isViewLoaded()) return;
  isLoading_ = true;
  loadError_ = {};
  if (refresh) {
    if (auto* spinner = titleLoadingView()) spinner->startAnimating();
  } else if (const auto footer = bottomRefreshReusableView_.lock()) {
    footer->startAnimating();
  }
}

void ZVCollectionViewController::endLoadData(bool hasMore, const platform::Error& error) {
  hasMore_ = hasMore;
  isLoading_ = false;
  loadError_ = error;
  if (!isViewLoaded()) return;
  if (auto* spinner = titleLoadingView()) spinner->stopAnimating();
  if (error) {
    errorEndRefreshAfterDelay(*collectionView_, kErrorShownSeconds);
  } else {
    endRefreshAfterDelay(*collectionView_, 0);
  }
  if (const auto footer = bottomRefreshReusableView_.lock()) footer->stopAnimating();
  reloadThumbData();
  ui::followEnd(*collectionView_);
  // What is short now stays as it is when a new file makes it longer.
  if (!error && !hasMore_ && hasData() && collectionView_->window()) isPastTop_ = true;
}

/// Where its end is in sight already, nobody would scroll to ask for the next page.
void ZVCollectionViewController::loadNextPageIfShort() {
  if (!hasMore_ || isLoading_ || !hasData() || sectionArray_.back().empty()) return;
  collectionView_->layoutNow();
  // A pull-down still holds the end out of sight, and springs back to it.
  const double top = std::max(collectionView_->offset().y(), -collectionView_->inset().top());
  const double shownEnd = top + collectionView_->height();
  if (isEndInSight(shownEnd)) startLoad(false);
}

/// From the first line of the footer on: its spinner must not turn while nothing loads.
bool ZVCollectionViewController::isEndInSight(double shownEnd) const {
  const auto* layout = currentLayout();
  const double ahead = std::max(kLoadMoreAhead, layout ? layout->footerSize().height() : 0);
  return shownEnd > collectionView_->contentSize().height() - ahead;
}

void ZVCollectionViewController::reloadThumbDataToViewDidAppear() {
  if (hasData()) reloadThumbData();
}

void ZVCollectionViewController::reloadThumbData() {
  refreshTitle();
  if (!collectionView_) return;
  const IndexPath selected = collectionView_->selectedPath();
  collectionView_->reload();
  if (itemAt(selected)) collectionView_->select(selected);
  scrollPastTop();
  if (!base::logs(base::LogLevel::debug)) return;
  platform::logDebug(kModuleUI,
                     QStringLiteral("全量刷新界面数据(如果发现频繁刷新就需要查下为什么了) : %1")
                         .arg(QString::fromStdString(className())));
}

// --- What lies on top ---

double ZVCollectionViewController::pastTop() const {
  return topIndent - collectionView_->inset().top();
}

void ZVCollectionViewController::scrollPastTop() {
  if (isPastTop_ || !hasData() || topIndent <= 0 || !collectionView_->window()) return;
  collectionView_->layoutNow();
  // A short list cannot rest there: it would spring back under the first tap. The rest of it may
  // still come.
  if (pastTop() > collectionView_->largestOffset().y()) return;
  isPastTop_ = true;
  collectionView_->setOffset({collectionView_->offset().x(), pastTop()});
}

void ZVCollectionViewController::scrollToTop() {
  if (!collectionView_) return;
  // A list that is hardly longer than the screen would rest with half of the search field.
  const bool canRestPast = pastTop() <= collectionView_->largestOffset().y();
  const double top = canRestPast ? pastTop() : collectionView_->smallestOffset().y();
  collectionView_->setOffset({collectionView_->offset().x(), top}, true);
}

void ZVCollectionViewController::willBeginDragging(ui::ScrollView& list) {
  beginDraggingOffSet_ = list.offset();
  isPastTop_ = true;
  if (fastScroller_) fastScroller_->listWillBeginDragging();
}

void ZVCollectionViewController::willEndDragging(ui::ScrollView& list, QPointF velocity,
                                                 QPointF& target) {
  const double top = list.inset().top();
  const double content = list.contentSize().height();
  const double shown = -top;
  const double hidden = topIndent - top;
  if (topIndent > 0 && content > list.height() && target.y() > shown && target.y() < hidden) {
    const bool goesDown = velocity.y() > 0 || list.offset().y() < beginDraggingOffSet_.y();
    target.setY(goesDown ? shown : hidden);
  }
  const bool wantsMore = (refreshType & kRefreshBottom) && hasMore_;
  if (wantsMore && isEndInSight(target.y() + list.height())) startLoad(false);
}

// --- Bars ---

void ZVCollectionViewController::setTitle(const QString& title) {
  ViewController::setTitle(title);
  if (loadingTitleView_) loadingTitleView_->setTitle(title);
  originalTitle_ = title;
}

std::shared_ptr<ui::BarItem> ZVCollectionViewController::defaultEditButtonItem() {
  auto item = editItemDefault_.lock();
  if (!item) {
    item = editBarButtonItemWithTaget(
        weakly([this](ui::BarItem& pressed) { setEditing(!pressed.isSelected(), false); }));
    editItemDefault_ = item;
  }
  return item;
}

const std::shared_ptr<ui::ToolBar>& ZVCollectionViewController::bottomToolBar() {
  if (bottomToolBar_) return bottomToolBar_;
  const QRectF room = view()->bounds();
  bottomToolBar_ = view()->add(std::make_shared<ui::ToolBar>());
  bottomToolBar_->setFrame(QRectF(0, room.height() - kToolBarHeight, room.width(), kToolBarHeight));
  bottomToolBar_->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  barInsetsChanged();
  return bottomToolBar_;
}

/// In edit mode the tool bar lies where the tab bar was.
void ZVCollectionViewController::barInsetsChanged() {
  if (!bottomToolBar_ || !collectionView_) return;
  const double covered = collectionView_->inset().bottom() - toolBarRoom_;
  const double room = std::max(0.0, kToolBarRoom - covered);
  collectionView_->addToInset({0, 0, 0, room - toolBarRoom_});
  toolBarRoom_ = room;
}

void ZVCollectionViewController::setBottomToolBarItems(const ui::BarItems& items) {
  bottomToolBarItems_ = items;
  if (!items.empty() || bottomToolBar_) bottomToolBar()->setItems(items);
}

// --- The preview ---

bool ZVCollectionViewController::shouldPushToContainerViewController() const {
  return !isEditing() || selectedUseCheckButton;
}

bool ZVCollectionViewController::containerCanPreviewObject(const ListItem& item) const {
  if (dynamic_cast<const ZelvarFile*>(item.model())) {
    return !dynamic_cast<const ZelvarNote*>(item.model());
  }
  return dynamic_cast<const ZVAssetInfo*>(item.model());
}

void ZVCollectionViewController::openPreview(IndexPath path) {
  ui::NavigationController* navigation = navigationController();
  if (!navigation || navigation->topPage()->isAnimating()) return;
  if (!shouldPushToContainerViewController() || !containerCanPreviewObject(itemAt(path))) return;
  navigation->push(makeContainer(path), true);
}

std::shared_ptr<ZVContainerViewController> ZVCollectionViewController::makeContainer(
    IndexPath path) {
  const auto container = preview_->makeContainer(path);
  container->setDelegate(this);
  if (isEditing() && itemAt(path).as<ZVAssetInfo>()) {
    container->setSelectedItems(std::shared_ptr<ItemSet>(shared_from_this(), &selectedSet()));
  }
  return container;
}

void ZVCollectionViewController::scrollFromIndex(ZVContainerViewController& container, int, int to,
                                                 const ListItem& object) {
  if (!container.isMovingToParent()) preview_->follow(object, to);
}

std::shared_ptr<ui::ImageView> ZVCollectionViewController::transitionSourceImageView() {
  return preview_->transitionSourceImageView();
}

QRectF ZVCollectionViewController::transitionDestinationImageViewFrame() {
  return preview_->transitionDestinationImageViewFrame();
}

QColor ZVCollectionViewController::transitionSourceBackgroundColor() {
  return collectionView_->backgroundColor();
}
