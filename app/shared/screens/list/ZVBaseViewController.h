#pragma once

#include "app/shared/screens/list/TabHost.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"

class NoticeBar;

/// The direct base of most list screens. Adds the view for an empty list, the select-all button and
/// the notice bar, and follows what other screens do to files. Main thread.
class ZVBaseViewController : public ZVCollectionViewController {
 public:
  /// The parent, when the list is one of its tabs.
  TabHost* tabHost() const { return dynamic_cast<TabHost*>(parent()); }

  /// Null while none is shown.
  const ZVEmptyView::Ptr& emptyView() const { return emptyView_; }
  virtual void showEmptyView();
  virtual void closeEmptyView();

  /// The left bar item of edit mode, where the screen offersSelectAll().
  const std::shared_ptr<ui::BarItem>& defalutCheckAllItem();
  bool isSelectAll() const { return checkAllItem_ && checkAllItem_->isSelected(); }
  /// Selects all items, or none when the sender shows that all are.
  virtual void checkAllAction(ui::BarItem& sender);
  /// Brings the select-all state up to date; true when all items are selected.
  virtual bool checkAllCheckedAndLeftBarTitle();
  bool areAllItemsSelected();
  /// The selection has changed.
  virtual void checkToolBarEnabled() {}

  /// Takes them out of the list and the selection.
  virtual void removeWithRemoveObjects(const ListSection& items);

  void beginLoadData(bool refresh) override;
  void reloadThumbData() override;
  void thumbReloadSelectedStyleAnimated(bool animated) override;
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidLayoutSubviews() override;

 protected:
  virtual bool offersSelectAll() const { return false; }
  /// Called whenever the list has become empty, unless it could not be read; null shows nothing.
  virtual ZVEmptyView::Ptr makeEmptyView() { return nullptr; }
  /// kFileRemovedNotification, whose object is a ZelvarItemList, or none for "reload".
  virtual void fileListChange(const platform::Notification& note);
  virtual void fileStatusChange(const platform::Notification&) {
    shouldRefreshAfterViewAppear = true;
  }
  /// Loads anew: now, or once the list is shown and nothing in it is being selected.
  void refreshWhenShown();
  /// Loads anew if that was put off.
  void refreshIfPostponed();

  /// Read when the view is made.
  bool shouldUseYellowBar = false;
  bool shouldRefreshAfterViewAppear = false;

 private:
  ZVEmptyView::Ptr emptyView_;
  bool tellsFailure_ = false;
  std::shared_ptr<ui::BarItem> checkAllItem_;
  std::shared_ptr<NoticeBar> noticeBar_;
  platform::Observer observer_{this};
};
