#include "app/shared/screens/list/ZVBaseViewController.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/screens/list/NoticeBar.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "platform/ui/pages/NavigationItem.h"
#include "sdk/cloud/model/ZelvarItem.h"

namespace {

constexpr double kEmptyViewRaise = 64;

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
  observer_.observe(kFileRemovedNotification, [this](const auto& note) { fileListChange(note); });
  observer_.observe(kFileStatusChangedNotification,
                    [this](const auto& note) { fileStatusChange(note); });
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
  refreshIfPostponed();
}

void ZVBaseViewController::refreshWhenShown() {
  shouldRefreshAfterViewAppear = true;
  if (isViewLoaded() && view()->window() && !isEditing()) refreshIfPostponed();
}

void ZVBaseViewController::refreshIfPostponed() {
  if (std::exchange(shouldRefreshAfterViewAppear, false)) startLoad(true);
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

// --- Changes from elsewhere ---

void ZVBaseViewController::fileListChange(const platform::Notification& note) {
  if (!note.object) return startLoad(true);
  if (const auto items = note.object.as<ZelvarItemList>()) {
    removeWithRemoveObjects(ListSection(items->cbegin(), items->cend()));
  }
}

void ZVBaseViewController::removeWithRemoveObjects(const ListSection& items) {
  ItemSet gone;
  gone.addAll(items);
  if (!anyItem(sectionArray(), [&](const ListItem& item) { return gone.contains(item); })) return;
  selectedSet().removeAll(items);
  deleteItemInSet(gone, false);
}
