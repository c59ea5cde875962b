#include "app/shared/screens/list/ZVBaseViewController.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/screens/list/NoticeBar.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/cloud/model/ZelvarItem.h"

namespace {

constexpr double kEmptyViewRaise = 64;
constexpr double kNewsSeconds = 60;
constexpr double kPauseSeconds = 2;
constexpr double kRestSeconds = 0.2;
/// What cut the connection may be over in a moment, and the list would be out of date for a minute.
constexpr double kAfterFailureSeconds = 5;

template <class Test>
bool anyItem(const ListSections& sections, const Test& test) {
  return std::ranges::any_of(
      sections, [&](const ListSection& items) { return std::ranges::any_of(items, test); });
}

ZVEmptyView::Ptr makeFailureView(const platform::Error& error) {
  if (ZelvarErrorMessage::isGone(error)) {
    return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_list"),
                                           cloudErrorDesc(error), {});
  }
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_qrcode_wifi"), "读取列表失败",
                                         "下拉重新加载");
}

}  // namespace

void ZVBaseViewController::viewDidLoad() {
  ZVCollectionViewController::viewDidLoad();
  observeLists();
  if (!shouldUseYellowBar) return;
  noticeBar_ = std::make_shared<NoticeBar>(*this);
  noticeBar_->setupYellowBarView();
}

void ZVBaseViewController::viewDidLayoutSubviews() {
  ZVCollectionViewController::viewDidLayoutSubviews();
  if (noticeBar_) noticeBar_->layout();
}

void ZVBaseViewController::viewWillAppear(bool animated) {
  ZVCollectionViewController::viewWillAppear(animated);
  const auto askUnlessLoading = [this] {
    if (!isLoading()) ask();
  };
  everyMinute_.repeat(kNewsSeconds, askUnlessLoading, platform::Timer::First::atOnce);
  // Whoever comes here asks for what has failed, and is told if it fails again.
  hasLoadFailed() && !isEditing() ? startLoad(isRefresh_) : refreshIfPostponed();
}

void ZVBaseViewController::viewWillDisappear(bool animated) {
  ZVCollectionViewController::viewWillDisappear(animated);
  everyMinute_.cancel();
  afterFailure_.cancel();
}

void ZVBaseViewController::reloadThumbData() {
  ZVCollectionViewController::reloadThumbData();
  hasData() ? closeEmptyView() : showEmptyView();
  defaultEditButtonItem()->setEnabled(hasData() || isEditing());  // it is the way out, too
  checkAllCheckedAndLeftBarTitle();
}

void ZVBaseViewController::beginLoadData(bool refresh) {
  isRetry_ = hasLoadFailed();
  ZVCollectionViewController::beginLoadData(refresh);
  if (tellsFailure_) closeEmptyView();
  isAskedFor_ = true;
  isRefresh_ = refresh;
}

void ZVBaseViewController::endLoadData(bool hasMore, const platform::Error& error) {
  ZVCollectionViewController::endLoadData(hasMore, error);
  if (error && !isRetry_ && isLookedAt()) {
    afterFailure_.once(kAfterFailureSeconds, [this] { ask(); });
  }
  if (!shouldRefreshAfterViewAppear) return;
  // Often what this load has brought itself: there is no hurry, and a stream of changes never ends.
  postponed_.once(kPauseSeconds, [this] { refreshIfPostponed(); });
}

void ZVBaseViewController::tellFailure(const platform::Error& error, const QString& fallback) {
  const bool isInFront = isViewLoaded() && view()->window();
  if (isAskedFor_ && isInFront) ZVMessageTip::listError(cloudErrorDesc(error, fallback));
}

// --- The empty view ---

void ZVBaseViewController::showEmptyView() {
  if (!collectionView()) return;
  // A list that could not be read is not called empty.
  const bool hasFailed = hasLoadFailed();
  if (std::exchange(tellsFailure_, hasFailed) != hasFailed) closeEmptyView();
  if (!emptyView_) emptyView_ = hasFailed ? makeFailureView(loadError()) : makeEmptyView();
  if (!emptyView_) return;
  const QSizeF size = collectionView()->size();
  emptyView_->setCenter({size.width() / 2, size.height() / 2 - kEmptyViewRaise});
  collectionView()->add(emptyView_);
}

void ZVBaseViewController::closeEmptyView() {
  if (const auto view = std::exchange(emptyView_, nullptr)) view->removeFromParent();
}

// --- Select all ---

const std::shared_ptr<ui::BarItem>& ZVBaseViewController::defalutCheckAllItem() {
  if (!checkAllItem_) {
    checkAllItem_ = checkedAllBarButtonItemWithTaget(
        weakly([this](ui::BarItem& sender) { checkAllAction(sender); }));
  }
  return checkAllItem_;
}

void ZVBaseViewController::checkAllAction(ui::BarItem& sender) {
  if (!isEditing()) return;
  const bool selects = !sender.isSelected();
  if (selects) {
    for (const ListSection& items : sectionArray()) selectedSet().addAll(items);
  } else {
    selectedSet().clear();
  }
  thumbReloadSelectedStyleAnimated(selects);
}

bool ZVBaseViewController::areAllItemsSelected() {
  const size_t count = itemCount();
  return count > 0 && selectedSet().size() >= count &&
         !anyItem(sectionArray(), [&](const auto& item) { return !selectedSet().contains(item); });
}

bool ZVBaseViewController::checkAllCheckedAndLeftBarTitle() {
  const bool all = areAllItemsSelected();
  if (offersSelectAll()) defalutCheckAllItem()->setSelected(all);
  checkToolBarEnabled();
  return all;
}

void ZVBaseViewController::thumbReloadSelectedStyleAnimated(bool animated) {
  ZVCollectionViewController::thumbReloadSelectedStyleAnimated(animated);
  checkAllCheckedAndLeftBarTitle();
}

void ZVBaseViewController::setEditing(bool editing, bool animated, ui::Finished completion) {
  ZVCollectionViewController::setEditing(editing, animated, std::move(completion));
  if (offersSelectAll()) navigationItem()->setLeftItem(editing ? defalutCheckAllItem() : nullptr);
  if (editing) {
    checkToolBarEnabled();
  } else {
    defaultEditButtonItem()->setEnabled(hasData());
  }
}

// --- Changes of the lists ---

void ZVBaseViewController::observeLists() {
  observer_.observe(kListsChangedNotification, [this](const platform::Notification& note) {
    if (note.object.as<CloudLists>()->overlap(shownLists())) refreshWhenShown();
  });
  observer_.observe(kCloudChangedNotification, [this](const auto&) {
    if (isLookedAt()) askAfterChange();
  });
  // Nobody asks while the app is in the background.
  observer_.observe(platform::kApplicationDidBecomeActive, [this](const auto&) {
    if (isLookedAt()) ask();
  });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (!CloudNetworkUtils::isNetworkEnable() || !isLookedAt()) return;
    hasLoadFailed() ? loadAgain() : ask();
  });
  // What this phone has deleted goes at once, also from below a preview that turns to the next
  // file.
  observer_.observe(kFileRemovedNotification, [this](const platform::Notification& note) {
    const auto gone = note.object.as<ZelvarItemList>();
    if (gone) removeWithRemoveObjects({gone->cbegin(), gone->cend()});
  });
}

/// At once, but throttled: many uploads may end in one second. Only changes hold each other back:
/// what an editor saves as it closes arrives just after the list has asked for its own reasons.
void ZVBaseViewController::askAfterChange() {
  if (pause_.isActive()) {
    asksAgain_ = true;
    return;
  }
  pause_.once(kPauseSeconds, [this] {
    if (std::exchange(asksAgain_, false) && isLookedAt()) askAfterChange();
  });
  ask();
}

void ZVBaseViewController::ask() {
  using platform::Application;
  if (Application::shared()->state() == Application::State::background) return;
  askForNews(platform::onMain(weakly([this](const platform::Error& error) {
    if (!error && hasLoadFailed()) loadAgain();
  })));
}

void ZVBaseViewController::askForNews(ZelvarSDK::StatusBlock answered) {
  // What has come since the last look is merged first, which takes long in a large folder.
  platform::Queue::global().async([lists = shownLists(), answered = std::move(answered)] {
    base::shared<ZelvarSDK>()->refresh(lists, answered);
  });
}

/// What has failed: the list, or its next page.
void ZVBaseViewController::loadAgain() {
  isRefresh_ ? refreshWhenShown() : loadUnasked(false);
}

/// Nothing turns meanwhile: a list that follows the cloud would seem to be always busy.
void ZVBaseViewController::loadUnasked(bool refresh) {
  startLoad(refresh);
  isAskedFor_ = false;
  if (auto* spinner = titleLoadingView()) spinner->stopAnimating();
}

void ZVBaseViewController::refreshWhenShown() {
  shouldRefreshAfterViewAppear = true;
  refreshIfPostponed();
}

void ZVBaseViewController::refreshIfPostponed() {
  if (!shouldRefreshAfterViewAppear || !isLookedAt() || isEditing() || isLoading()) return;
  if (!isAtRest()) return postponed_.once(kRestSeconds, [this] { refreshIfPostponed(); });
  shouldRefreshAfterViewAppear = false;
  follow();
}

// --- The finger ---

bool ZVBaseViewController::isAtRest() const {
  ui::CollectionView& list = *collectionView();
  return list.pan().fingers() == 0 && !list.isDragging() && !list.isDecelerating();
}

void ZVBaseViewController::whenAtRest(std::function<void()> step) {
  atRest_.cancel();
  if ((isAskedFor_ && isLoading()) || !collectionView() || isAtRest()) return step();
  atRest_.once(kRestSeconds,
               [this, step = std::move(step)]() mutable { whenAtRest(std::move(step)); });
}

void ZVBaseViewController::keepPlace(const std::function<void()>& change) {
  const auto list = collectionView();
  if (!list || list->isDragging() || list->isDecelerating()) return change();
  const double top = topIndent - list->inset().top();
  if (list->offset().y() < top + 1) return change();
  list->layoutNow();  // the change before this one may have left it without cells
  const QPointF offset = list->offset();
  ItemSet seen;
  std::vector<double> tops;
  for (const ui::IndexPath& path : list->visiblePaths()) {
    if (seen.add(itemAt(path))) tops.push_back(list->frameOf(path).top());
  }
  change();
  const ListSection items = seen.items();
  std::vector<double> ways;
  for (int section = 0; section < std::ssize(sectionArray()); ++section) {
    for (int item = 0; item < std::ssize(sectionArray()[section]); ++item) {
      const ListItem& entry = sectionArray()[section][item];
      if (!seen.contains(entry)) continue;
      const auto place = std::ranges::find(items, entry) - items.begin();
      ways.push_back(list->frameOf({section, item}).top() - tops[place]);
    }
  }
  if (ways.empty()) return;
  // Most of them tell: a file that was just renamed may have gone far away.
  const auto way = ways.begin() + std::ssize(ways) / 2;
  std::ranges::nth_element(ways, way);
  const double end = list->largestOffset().y();
  if (*way == 0 || end < top) return;
  list->setOffset({offset.x(), std::clamp(offset.y() + *way, top, end)});
}

void ZVBaseViewController::removeWithRemoveObjects(const ListSection& items) {
  ItemSet gone;
  gone.addAll(items);
  if (!anyItem(sectionArray(), [&](const ListItem& item) { return gone.contains(item); })) return;
  selectedSet().removeAll(items);
  deleteItemInSet(gone, false);
}
