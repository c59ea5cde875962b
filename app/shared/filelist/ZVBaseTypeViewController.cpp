#include "app/shared/filelist/ZVBaseTypeViewController.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"
#include "app/shared/filelist/ViewControllerTabBar.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/controls/ScrollViewRefresh.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr size_t kMostSortedInline = 2'000;  // a few milliseconds

size_t countOf(const ListSections& sections) {
  size_t count = 0;
  for (const ListSection& items : sections) count += items.size();
  return count;
}

void sortSections(ListSections& sections, ItemOrder order) {
  for (ListSection& items : sections) sortItems(items, order);
}

template <class Setting>
Setting stored(const QString& key, Setting otherwise) {
  const QVariant value = key.isNull() ? QVariant() : CloudUserDefaultsUtils::objectForUserKey(key);
  return value.isValid() ? Setting{value.toLongLong()} : otherwise;
}

template <class Setting>
void store(const QString& key, Setting value) {
  if (!key.isNull()) CloudUserDefaultsUtils::setUserInteger(static_cast<int64_t>(value), key);
}

}  // namespace

ZVBaseTypeViewController::ZVBaseTypeViewController(TypeListKeys keys)
    : keys_(std::move(keys)), viewType_(lastViewType()) {
  shouldUseSearchHeader = true;
  shouldUseSlideSelect = true;
  longPressToEditingEnabled = true;
  refreshType = kRefreshTop | kRefreshBottom;
}

// --- The view ---

void ZVBaseTypeViewController::viewDidLoad() {
  FileActionsViewController::viewDidLoad();
  for (const ListViewClass& known : {listCellClass(), thumbCellClass()}) {
    collectionView()->registerCell(known.name, known.make);
  }
  if (tabHost()) collectionView()->addToInset({0, kSegmentViewHeight, 0, 0});
  if (listCellActionMenus() != kListActionNone) {
    actionView_ = std::make_shared<ZVBaseListActionView>(listCellActionMenus());
    actionView_->setDelegate(this);
  }
  order_ = lastViewOrder();
  if (title().isEmpty()) setTitle("文件");
  navigationItem()->setBackTitle("");
  registerNotification();
  startLoad(true);
}

void ZVBaseTypeViewController::registerNotification() {
  observer_.observe(kFileCacheClearedNotification, [this](const auto&) { startLoad(true); });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (CloudNetworkUtils::isNetworkEnable()) return ZVMessageTip::hide(true);
    const auto header = refreshView(*collectionView());
    if ((header && header->isRefreshing()) || isBottomRefreshing()) {
      ZVMessageTip::tip("网络未连接，请检查网络后再试");
    }
  });
}

/// Another screen with the same keys may have changed the settings.
void ZVBaseTypeViewController::viewWillAppear(bool animated) {
  FileActionsViewController::viewWillAppear(animated);
  if ((tabHost() ? parent() : this)->isMovingToParent()) return;
  if (!aToZSortDisabled_) setOrder(lastViewOrder());
  setViewType(lastViewType());
}

/// A tab fills its host, so the same bars cover it.
void ZVBaseTypeViewController::viewWillLayoutSubviews() {
  if (tabHost() && barInsets() != parent()->barInsets()) setBarInsets(parent()->barInsets());
}

void ZVBaseTypeViewController::hideRefreshView() {
  if (collectionView()) endRefreshAfterDelay(*collectionView(), 0);
}

// --- Rows or thumbnails ---

ListViewType ZVBaseTypeViewController::lastViewType() const {
  return stored(keys_.viewTypeKey,
                keys_.viewTypeKey.isNull() ? ListViewType::thumbnails : ListViewType::list);
}

void ZVBaseTypeViewController::setViewType(ListViewType type) {
  if (type == viewType_ || keys_.viewTypeKey.isNull()) return;
  viewType_ = type;
  store(keys_.viewTypeKey, type);
  if (!collectionView()) return;
  refreshLayout();
  collectionView()->reload();  // no frame shows the old cells in the new layout
}

ListViewClass ZVBaseTypeViewController::cellClass() const {
  return viewType_ == ListViewType::thumbnails ? thumbCellClass() : listCellClass();
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVBaseTypeViewController::makeLayout() const {
  if (viewType_ == ListViewType::thumbnails) return std::make_shared<ZVTypeThumbLayout>();
  return std::make_shared<ZVTypeListLayout>();
}

ui::CellPtr ZVBaseTypeViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                             ui::IndexPath path) {
  const ui::CellPtr cell = FileActionsViewController::cellForItemAtIndexPath(list, path);
  if (auto* row = dynamic_cast<ZVBaseListCollectionViewCell*>(cell.get())) setUpRow(*row);
  return cell;
}

void ZVBaseTypeViewController::setUpRow(ZVBaseListCollectionViewCell& row) {
  row.imageView()->setBackgroundColor({});
  row.setActionView(actionView_);
  row.setMenuDelegate(this);
}

ui::CellPtr ZVBaseTypeViewController::viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                                                     ui::IndexPath path) {
  const ui::CellPtr element = FileActionsViewController::viewForElement(list, kind, path);
  if (auto* header = dynamic_cast<ZVCollectionResuableHeaderView*>(element.get())) {
    header->textLabel()->setFont(ui::systemFont(13));
    header->textLabel()->setTextColor(colors::detail);
    header->setCheckedButtonBottomSpace(0);
    header->setBackgroundColor(colors::sectionTitle);
  } else if (auto* footer = dynamic_cast<ZVCollectionResuableFooterView*>(element.get())) {
    footer->setText(footerViewText());
  }
  return element;
}

QString ZVBaseTypeViewController::footerViewText() const {
  return QString("%1个文件").arg(itemCount());
}

// --- The order ---

ItemOrder ZVBaseTypeViewController::lastViewOrder() const {
  return stored(aToZSortDisabled_ ? QString() : keys_.viewOrderKey, ItemOrder::newestFirst);
}

void ZVBaseTypeViewController::setOrder(ItemOrder order) {
  if (std::exchange(order_, order) == order || aToZSortDisabled_) return;
  store(keys_.viewOrderKey, order);
  reloadThumbData();
}

void ZVBaseTypeViewController::reloadThumbData() {
  sortSectionArray();
  FileActionsViewController::reloadThumbData();
}

/// Before the answer has come, nobody knows whether there is something.
void ZVBaseTypeViewController::showEmptyView() {
  if (!isLoading()) FileActionsViewController::showEmptyView();
}

void ZVBaseTypeViewController::sortSectionArray() {
  if (keys_.viewOrderKey.isNull() || sorted_ == sortState()) return;
  if (itemCount() <= kMostSortedInline) {
    editSections([this](ListSections& sections) { sortSections(sections, order_); });
    sorted_ = sortState();
    return;
  }
  sorted_ = sortState();
  ListSections copy(sectionArray().begin() + topEmptySectionCount, sectionArray().end());
  sortInBackground(std::move(copy), [this, state = sortState()](ListSections& sorted) {
    if (state != sortState()) return;  // the reload after that change sorts anew
    editSections([&](ListSections& sections) { sections = std::move(sorted); });
    sorted_ = sortState();
    reloadThumbData();
  });
}

void ZVBaseTypeViewController::showSections(ListSections sections, std::vector<ListHeader> headers,
                                            bool hasMore) {
  whenAtRest([=, this, sections = std::move(sections), headers = std::move(headers)]() mutable {
    sortAndSet(std::move(sections), std::move(headers), [=, this] { endLoadData(hasMore, {}); });
  });
}

void ZVBaseTypeViewController::showInterimSections(ListSections sections,
                                                   std::vector<ListHeader> headers) {
  whenAtRest([this, sections = std::move(sections), headers = std::move(headers)]() mutable {
    sortAndSet(std::move(sections), std::move(headers), [this] { reloadThumbData(); });
  });
}

void ZVBaseTypeViewController::sortAndSet(ListSections sections, std::vector<ListHeader> headers,
                                          std::function<void()> done) {
  ++*newestAnswer_;
  const auto show = [this, headers = std::move(headers), done](ListSections& data,
                                                               std::optional<ItemOrder> order) {
    keepPlace([&] {
      editSections([&](ListSections& shown) { shown = std::move(data); });
      setHeadersArray(headers);
      deleteItemInSet(beingDeleted(), false);
      selectOnlyListed();
      if (order) sorted_ = {sectionsVersion(), *order};
      done();
    });
  };
  if (keys_.viewOrderKey.isNull() || countOf(sections) <= kMostSortedInline) {
    return show(sections, std::nullopt);
  }
  sortInBackground(std::move(sections),
                   [show, order = order_](ListSections& sorted) { show(sorted, order); });
}

/// `done` is dropped when showSections() is called meanwhile.
void ZVBaseTypeViewController::sortInBackground(ListSections sections,
                                                std::function<void(ListSections&)> done) {
  const auto data = std::make_shared<ListSections>(std::move(sections));
  const auto isNeeded = [newest = newestAnswer_, own = newestAnswer_->load()] {
    return *newest == own;
  };
  const auto finish = weakly([=] {
    if (isNeeded()) done(*data);
  });
  platform::Queue::global().async([data, isNeeded, finish, order = order_] {
    if (!isNeeded()) return;
    sortSections(*data, order);
    base::postToMain(finish);
  });
}

// --- Edit mode ---

void ZVBaseTypeViewController::setEditing(bool editing, bool, ui::Finished completion) {
  TabHost* const host = tabHost();
  if (host && host->isEditing() != editing) return host->setEditing(editing);
  // A row's menu, or its folder chooser, that a link has closed leaves the row selected.
  if (editing && !isEditing()) selectedSet().clear();
  if (!isEditing()) usualLeftItem_ = navigationItem()->leftItem();
  FileActionsViewController::setEditing(editing, true, std::move(completion));
  if (!hidesBottomBarWhenPushed()) views::setTabBarHidden(*this, editing);
  if (editing) return setupEditNavigationItem();
  setupNormalNavigationItem();
  refreshIfPostponed();
}

void ZVBaseTypeViewController::setupNormalNavigationItem() {
  if (!tabHost()) navigationItem()->setLeftItem(usualLeftItem_);
}

bool ZVBaseTypeViewController::checkAllCheckedAndLeftBarTitle() {
  const bool all = FileActionsViewController::checkAllCheckedAndLeftBarTitle();
  TabHost* const host = tabHost();
  return host ? host->checkAllCheckedAndLeftBarTitle() : all;
}

void ZVBaseTypeViewController::makeToolBarItems() {
  if (!bottomToolBarItems().empty()) return;
  const auto run = [this](void (FileActionsViewController::*action)()) {
    return weakly([this, action](ui::BarItem&) { (this->*action)(); });
  };
  shareItem = shareBarButtonItemWithTaget(run(&FileActionsViewController::shareItemAction));
  downloadItem =
      downloadBarButtonItemWithTaget(run(&FileActionsViewController::downloadItemAction));
  deleteItem = deleteBarButtonItemWithTaget(run(&FileActionsViewController::deleteItemAction));
  moreItem = moreBarButtonItemWithTaget(run(&FileActionsViewController::moreItemAction));
  setBottomToolBarItems({shareItem, flexibleSpaceBarButtonItem(), downloadItem,
                         flexibleSpaceBarButtonItem(), deleteItem, flexibleSpaceBarButtonItem(),
                         moreItem});
}

// --- Row actions ---

bool ZVBaseTypeViewController::isAtRest() const {
  const bool hasOpenRow = actionView_ && actionView_->cell();
  return !hasOpenRow && FileActionsViewController::isAtRest();
}

ZelvarItemPtr ZVBaseTypeViewController::closeActionView() {
  const auto item = itemAt(actionView_->indexPath()).as<ZelvarItem>();
  // Also while it still opens.
  if (const auto row = actionView_->cell()) row->setActionViewVisible(false, false, true);
  return item;
}

void ZVBaseTypeViewController::didPressedListActionView(ZVBaseListActionView&, int64_t menuItem) {
  const ZelvarItemPtr item = closeActionView();
  if (!item) return;
  if (menuItem == kListActionShare) {
    shareItems({item});
  } else if (menuItem == kListActionDelete) {
    ZVUIDeleteFilesAction::deleteItems({item}, *this);
  } else if (menuItem == kListActionRename) {
    ZVUIRenameFileAction::executeInViewController(*this, item);
  }
}

// --- The bars, which are the tab host's where there is one ---

std::shared_ptr<ui::NavigationItem> ZVBaseTypeViewController::navigationItem() {
  return tabHost() ? parent()->navigationItem() : FileActionsViewController::navigationItem();
}

XKActivityIndicatorView* ZVBaseTypeViewController::titleLoadingView() const {
  return tabHost() ? tabHost()->titleLoadingView() : FileActionsViewController::titleLoadingView();
}

void ZVBaseTypeViewController::refreshTitle() {
  FileActionsViewController::refreshTitle();
  if (!title().isEmpty()) navigationItem()->setTitle(title());
}
