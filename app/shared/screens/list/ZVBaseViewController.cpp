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
  if (hasLoadFailed() && !isEditing()) shouldRefreshAfterViewAppear = true;
  refreshIfPostponed();
  const auto askUnlessLoading = [this] {
    if (!isLoading()) ask();
  };
  everyMinute_.repeat(kNewsSeconds, askUnlessLoading, platform::Timer::First::atOnce);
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
  ZVCollectionViewController::beginLoadData(refresh);
  if (tellsFailure_) closeEmptyView();
  isAnswered_ = false;
  isAskedFor_ = !isFollowing_;
}

void ZVBaseViewController::endLoadData(bool hasMore, const platform::Error& error) {
  ZVCollectionViewController::endLoadData(hasMore, error);
  if (error && everyMinute_.isActive()) afterFailure_.once(kAfterFailureSeconds, [this] { ask(); });
  if (shouldRefreshAfterViewAppear) base::postToMain(weakly([this] { refreshWhenShown(); }));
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
    const bool bringsLoadTheChange = isLoading() && !isAnswered_;
    if (!bringsLoadTheChange && note.object.as<CloudLists>()->overlap(shownLists())) {
      listsDidChange();
    }
  });
  observer_.observe(kCloudChangedNotification, [this](const auto&) {
    if (everyMinute_.isActive()) ask();
  });
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) {
    if (!CloudNetworkUtils::isNetworkEnable() || !everyMinute_.isActive()) return;
    hasLoadFailed() ? loadAgain() : ask();
  });
  // What this phone has deleted goes at once, also from below a preview that turns to the next
  // file.
  observer_.observe(kFileRemovedNotification, [this](const platform::Notification& note) {
    const auto gone = note.object.as<ZelvarItemList>();
    if (gone) removeWithRemoveObjects({gone->cbegin(), gone->cend()});
  });
}

/// At once, but not more often than anybody can follow: many uploads may end in one second.
void ZVBaseViewController::ask() {
  using platform::Application;
  if (Application::shared()->state() == Application::State::background) return;
  if (pause_.isActive()) {
    asksAgain_ = true;
    return;
  }
  pause_.once(kPauseSeconds, [this] {
    if (std::exchange(asksAgain_, false) && everyMinute_.isActive()) ask();
  });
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

/// A list that has its first pages goes on with the next one.
void ZVBaseViewController::loadAgain() {
  const bool lacksNextPage = hasData() && hasMore() && view()->window();
  lacksNextPage ? startLoad(false) : refreshWhenShown();
}

void ZVBaseViewController::refreshWhenShown() {
  shouldRefreshAfterViewAppear = true;
  const bool isShown = isViewLoaded() && view()->window();
  if (!isShown || isEditing() || isLoading()) return;
  isAskedFor_ = false;
  whenAtRest([this] {
    isFollowing_ = true;
    refreshIfPostponed();
    isFollowing_ = false;
  });
}

void ZVBaseViewController::refreshIfPostponed() {
  if (std::exchange(shouldRefreshAfterViewAppear, false)) startLoad(true);
}

// --- The finger ---

/// It holds no row that a reload would take away from under it, and moves nothing.
bool ZVBaseViewController::isAtRest() const {
  ui::CollectionView& list = *collectionView();
  return list.pan().fingers() == 0 && !list.isDragging() && !list.isDecelerating();
}

void ZVBaseViewController::whenAtRest(std::function<void()> step) {
  atRest_.cancel();
  if (isAskedFor_ || !collectionView() || isAtRest()) return step();
  atRest_.once(kRestSeconds,
               [this, step = std::move(step)]() mutable { whenAtRest(std::move(step)); });
}

void ZVBaseViewController::removeWithRemoveObjects(const ListSection& items) {
  ItemSet gone;
  gone.addAll(items);
  if (!anyItem(sectionArray(), [&](const ListItem& item) { return gone.contains(item); })) return;
  selectedSet().removeAll(items);
  deleteItemInSet(gone, false);
}
