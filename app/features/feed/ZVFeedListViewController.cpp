#include "app/features/feed/ZVFeedListViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/features/feed/FeedMenu.h"
#include "app/features/feed/ZVFeedDirViewController.h"
#include "app/features/feed/ZVFeedRefreshView.h"
#include "app/routes/Folder.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/filelist/TypeListViews.h"
#include "app/shared/picker/ZVUploadActionViewController.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFeed.h"
#include "sdk/cloud/model/ZelvarNote.h"

using ui::IndexPath;

namespace {

using Style = ZVFeedModel::Style;

constexpr double kSpacing = 2;
constexpr double kRoomBelowPictures = 20;
constexpr double kRefreshButtonTop = 70;
constexpr double kPullDistance = 50;
constexpr double kLookSeconds = 0.1;

enum Statistic {
  kSearchShown = 30002,
  kItemOpened = 30003,
  kEntryOpened = 30004,
  kRefreshPressed = 30005,
  kSharedFoldersOpened = 30007,
};

const char* cellIdentifier(const ZVFeedModel& model) {
  if (model.sectionStyle() == Style::share) return ZVFeedShareCell::kIdentifier;
  return model.isListStyle() ? ZVFeedListCell::kIdentifier : ZVFeedListImageCell::kIdentifier;
}

QSizeF pictureSize(const ZVFeedModel& model, double width) {
  const int columns = model.columnCount();
  const double side = std::floor((width - kSpacing * (columns - 1)) / columns);
  return {side, columns == 1 ? std::floor(side * 0.75) : side};
}

bool hasShowAllRow(const ZVFeedModel& model) {
  return model.isListStyle() && model.showMoreItemNum();
}

template <class... Views>
void registerViews(ui::CollectionView& list) {
  (list.registerCell<Views>(Views::kIdentifier), ...);
}

}  // namespace

ZVFeedListViewController::ZVFeedListViewController(FeedLaunch launch) : launch_(std::move(launch)) {
  shouldUseSearchHeader = true;
  shouldUseYellowBar = true;
  refreshType = kRefreshTop | kRefreshBottom;
  setSearchDelegate(this);
}

// --- The view ---

void ZVFeedListViewController::viewDidLoad() {
  FileActionsViewController::viewDidLoad();
  setTitle("最近");
  navigationItem()->setBackTitle("");
  navigationItem()->setLeftItem(ZVTaskBarButtonItemManager::instance()->taskBarButtonItem());
  navigationItem()->setRightItem(ZVUploadActionViewController::plusItemOf(*this));
  collectionView()->setBackgroundColor(Qt::white);
  registerViews<ZVFeedListCell, ZVFeedListImageCell, ZVFeedShareCell, ZVFeedListFooterView,
                ZVFeedListFooterSplitView>(*collectionView());
  refreshButton_ = view()->add(std::make_shared<ZVFeedRefreshView>());
  refreshButton_->onTap(weakly([this](ui::Control&) { refreshAction(); }));
  observer_.observe(kZVOverlayWindowWillHidden, [this](const auto&) {
    if (isVisible() && !loader_->didReceviedNetworkRespondse() && !hasData()) loadingTip_.show();
  });

  const ZelvarFeedList preloaded =
      launch_.takePreloaded ? launch_.takePreloaded() : ZelvarFeedList();
  if (!preloaded.isEmpty()) {
    loader_->setupDataWithFeeds(preloaded);
  } else if (!launch_.isOverlayShowing || !launch_.isOverlayShowing()) {
    loadingTip_.show();
  }
  startLoad(true);
}

void ZVFeedListViewController::viewWillDisappear(bool animated) {
  FileActionsViewController::viewWillDisappear(animated);
  loadingTip_.hide();
}

void ZVFeedListViewController::viewDidLayoutSubviews() {
  FileActionsViewController::viewDidLayoutSubviews();
  // The notice bar pushes the list down, and the button with it.
  const QPointF corner((view()->width() - ZVFeedRefreshView::kSize.width()) / 2,
                       collectionView()->frame().top() + kRefreshButtonTop);
  refreshButton_->setFrame({corner, ZVFeedRefreshView::kSize});
}

void ZVFeedListViewController::tabBarControllerDidAgainSelected() {
  scrollToTop();
}

void ZVFeedListViewController::showNewest() {
  if (!isViewLoaded()) return;
  startLoad(true);
  collectionView()->setOffset(collectionView()->smallestOffset());
}

// --- Loading ---

void ZVFeedListViewController::beginLoadData(bool refresh) {
  FileActionsViewController::beginLoadData(refresh);
  if (refresh) refreshButton_->setHidden(true);
  loader_->fetchFeedData(refresh);
}

void ZVFeedListViewController::takeSections() {
  const std::vector<ZVFeedModel::Ptr>& sections = loader_->sections();
  editSections([&](ListSections& items) {
    items.clear();
    for (const ZVFeedModel::Ptr& model : sections) items.push_back(model->feedDatas());
  });
  setHeadersArray({sections.begin(), sections.end()});
  closeEmptyView();  // its text depends on how far the load has come
  reloadThumbData();
  if (hasData()) loadingTip_.hide();
}

/// Whatever has come by the time when the list is at rest.
void ZVFeedListViewController::showLoaded() {
  whenAtRest([this] {
    const auto endLoad = std::exchange(endLoad_, nullptr);
    keepPlace([&] {
      takeSections();
      if (endLoad) endLoad();
    });
  });
}

void ZVFeedListViewController::feedDidEndLoading(bool hasMore, const platform::Error& error) {
  loadingTip_.hide();
  if (error) tellFailure(error, "拉列表失败!");
  endLoad_ = [=, this] { endLoadData(hasMore, error); };
  showLoaded();
}

ZVEmptyView::Ptr ZVFeedListViewController::makeEmptyView() {
  const char* text = loader_->didReceviedNetworkRespondse() ? "最近没有动态" : "正在加载...";
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_recent.png"), text, {});
}

bool ZVFeedListViewController::isAtTop() const {
  return collectionView()->offset().y() <= topIndent - topGuideLength();
}

/// A check tells of new entries alone, the list also of what has gone. A load that runs may bring
/// it as it was before a change, so another one follows.
void ZVFeedListViewController::askForNews(ZelvarSDK::StatusBlock answered) {
  if (!isAtTop()) return FileActionsViewController::askForNews(std::move(answered));
  if (!isLoading()) return refreshWhenShown();
  afterLoad_.once(kLookSeconds, [=, this] { askForNews(answered); });
}

/// The feed begins anew with its first page, so whoever reads further down is asked first.
void ZVFeedListViewController::follow() {
  isAtTop() ? FileActionsViewController::follow() : refreshButton_->setHidden(false);
}

void ZVFeedListViewController::refreshAction() {
  reportTouch(kRefreshPressed);
  if (calls_.isPlanned("refresh")) return;
  calls_.later("refresh", 0.3, [this] { beginTopRefreshing(*collectionView()); });
  const double pulled = -kPullDistance - collectionView()->inset().top();
  if (collectionView()->offset().y() > pulled) collectionView()->setOffset({0, pulled}, true);
}

void ZVFeedListViewController::removeWithRemoveObjects(const ListSection& items) {
  loader_->removeItems(items);
}

// --- The list ---

const ZVFeedModel* ZVFeedListViewController::feedWrapperAtSection(int section) const {
  if (section < topEmptySectionCount || section >= std::ssize(headersArray())) return nullptr;
  return static_cast<const ZVFeedModel*>(std::get<ListItem>(headersArray()[section]).model());
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVFeedListViewController::makeLayout() const {
  const auto layout = std::make_shared<ZVTypeListLayout>();
  layout->setHeaderSize({layout->headerSize().width(), ZVFeedListHeaderView::kHeight});
  layout->setLineSpacing(kSpacing);
  return layout;
}

ui::CellPtr ZVFeedListViewController::cellForItemAtIndexPath(ui::CollectionView&, IndexPath path) {
  const ZVFeedModel& model = *feedWrapperAtSection(path.section);
  const auto cell = cellForItemAtIndexPath(path, cellIdentifier(model));
  cell->setSizeMode(model.thumbSize());
  if (auto* row = dynamic_cast<ZVFeedListCell*>(cell.get())) row->setMenuDelegate(this);
  if (auto* tile = dynamic_cast<ZVFeedListImageCell*>(cell.get())) tile->setMoreItemDelegate(this);
  const bool isLast = !itemAt({path.section, path.item + 1});
  dynamic_cast<ZVFeedCellProtocol&>(*cell).setFeedModel(model, isLast);
  return cell;
}

ui::CellPtr ZVFeedListViewController::viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                                                     IndexPath path) {
  const ui::CellPtr element = FileActionsViewController::viewForElement(list, kind, path);
  if (auto* header = dynamic_cast<ZVFeedListHeaderView*>(element.get())) {
    header->setFeedHeaderDelegate(this);
  } else if (auto* footer = dynamic_cast<ZVCollectionResuableFooterView*>(element.get())) {
    footer->setText(QString("%1个最近动态").arg(std::ssize(sectionArray()) - topEmptySectionCount));
  }
  if (element || kind != ui::ElementKind::footer) return element;
  const ZVFeedModel* model = feedWrapperAtSection(path.section);
  return model ? entryFooter(*model) : nullptr;
}

ui::CellPtr ZVFeedListViewController::entryFooter(const ZVFeedModel& model) {
  ui::CollectionView& list = *collectionView();
  if (!hasShowAllRow(model)) return list.dequeueCell(ZVFeedListFooterSplitView::kIdentifier);
  const auto footer = list.dequeue<ZVFeedListFooterView>(ZVFeedListFooterView::kIdentifier);
  footer->setDelegate(this);
  footer->setBadgeNumber(model.numberOfTotalItems());
  return footer;
}

std::optional<QSizeF> ZVFeedListViewController::sizeForItemAtIndexPath(ui::CollectionView& list,
                                                                       IndexPath path) {
  const ZVFeedModel* model = feedWrapperAtSection(path.section);
  if (!model || model->isListStyle()) return {};
  return pictureSize(*model, list.width());
}

/// The sides are whole points; the gaps take up the rest, so that a grid reaches both edges.
std::optional<double> ZVFeedListViewController::itemSpacingForSection(ui::CollectionView& list,
                                                                      int section) {
  const ZVFeedModel* model = feedWrapperAtSection(section);
  const int columns = model ? model->columnCount() : 1;
  if (columns == 1) return {};
  return (list.width() - columns * pictureSize(*model, list.width()).width()) / (columns - 1);
}

std::optional<QSizeF> ZVFeedListViewController::footerSizeForSection(ui::CollectionView& list,
                                                                     int section) {
  const ZVFeedModel* model = feedWrapperAtSection(section);
  if (!model || isLastSectionAndHaveBottomRefresh(section)) {
    return FileActionsViewController::footerSizeForSection(list, section);
  }
  double height = ZVFeedListFooterSplitView::kBandHeight;
  if (hasShowAllRow(*model)) height += ZVFeedListFooterView::kRowHeight;
  if (!model->isListStyle()) height += kRoomBelowPictures;
  return QSizeF(list.width(), height);
}

// --- Opening ---

void ZVFeedListViewController::didSelectItemAtIndexPath(ui::CollectionView& list, IndexPath path) {
  const ListItem item = itemAt(path);
  if (!item.as<ZelvarItem>()) return gotoFeedDetailPage(path.section);
  if (const auto dir = item.as<ZelvarDir>()) {
    return routes::open(*this, route::Folder{.dirkey = dir->dirkey(), .name = dir->name()});
  }
  if (const auto note = item.as<ZelvarNote>()) {
    routes::open(*this, route::Note{.note = note});
  } else {
    FileActionsViewController::didSelectItemAtIndexPath(list, path);
  }
  reportTouch(kItemOpened);
}

void ZVFeedListViewController::didTouchMoreItemAtIndexPath(IndexPath path) {
  gotoFeedDetailPage(path.section);
}

void ZVFeedListViewController::didPressedHeaderView(ZVFeedListHeaderView& header) {
  gotoFeedDetailPage(header.sectionIndex());
}

void ZVFeedListViewController::gotoFeedDetailPage(int section) {
  const ZVFeedModel* model = feedWrapperAtSection(section);
  if (!model) return;
  if (model->sectionStyle() == Style::share) {
    reportTouch(kSharedFoldersOpened);
    return routes::open(*this, route::SharedFolders{});
  }
  navigationController()->push(std::make_shared<ZVFeedDirViewController>(*model), true);
  reportTouch(kEntryOpened);
}

void ZVFeedListViewController::searchControllerDidShow() {
  reportTouch(kSearchShown);
}

// --- Menus ---

ZVFeedListViewController::DropDownBlocks ZVFeedListViewController::actionBlocksForDropDownWithCell(
    ZVBaseListCollectionViewCell& cell) {
  return actionBlocksAt(cell.indexPath());
}

ZVFeedListViewController::DropDownBlocks ZVFeedListViewController::actionBlocksAt(IndexPath path) {
  const ListItem item = itemAt(path);
  DropDownBlocks blocks = feed::itemMenu(item, fileActionBlocks());
  if (item.as<ZelvarItem>()) {
    blocks[ZVDropDownAction::kHide] = hideAction(*feedWrapperAtSection(path.section), item);
  }
  return blocks;
}

void ZVFeedListViewController::didPressedPulldownButtonAtHeaderView(ZVFeedListHeaderView& header) {
  const int section = header.sectionIndex();
  const ZVFeedModel* model = feedWrapperAtSection(section);
  if (!model) return;
  const ListSection& items = sectionArray()[section];
  if (items.size() == 1) return showDropDownMenu(items.front(), actionBlocksAt({section, 0}));

  ZelvarItemList shared;
  for (const ListItem& item : items) shared << item.as<ZelvarItem>();
  ZVDropDownAction::actionWithBlockDict({{ZVDropDownAction::kHide, hideAction(*model, {})}})
      .setDisableShare(model->showMoreItemNum())
      .setShareItems(shared)
      .showActionFromController(this, nullptr);
}

/// Names entry and item by identity: the list may change while the menu and the question are open.
std::function<void()> ZVFeedListViewController::hideAction(const ZVFeedModel& model,
                                                           const ListItem& item) {
  return weakly([this, item, feedID = model.feed()->feedID()] {
    ui::Question{
        .title = "隐藏后此动态不会出现在最近里", .button = "隐藏", .form = ui::Question::warning}
        .ask(weakly([=, this] { loader_->hide(feedID, item); }), this);
  });
}
