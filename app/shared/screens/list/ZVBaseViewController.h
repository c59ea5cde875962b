#pragma once

#include "app/shared/screens/list/TabHost.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/foundation/queues/Timer.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

class NoticeBar;

/// The direct base of most list screens. Adds the view for an empty list, the select-all button and
/// the notice bar. Main thread.
///
/// It also keeps the list true: a page names what it shows in shownLists(), and loads again in
/// place whenever the SDK tells that the phone knows one of them otherwise than before. While the
/// page is looked at, the cloud is asked for news: when it or the app comes to the front, every
/// minute, and after each change that this phone makes.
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
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;
  void endLoadData(bool hasMore, const platform::Error& error) override;

 protected:
  virtual CloudLists shownLists() const { return {}; }
  /// For lists that ZelvarSDK::refresh() can't find by their names alone.
  virtual void askForNews(ZelvarSDK::StatusBlock answered);
  /// Loads again what has changed: the list is shown, at rest, and nothing in it is selected.
  virtual void follow() { loadUnasked(true); }
  /// No finger holds or moves the list, so rows may come and go.
  virtual bool isAtRest() const;
  /// Shows what a load has brought: at once if the user has asked for it, else not under the
  /// finger. A later call takes the place of one that waits.
  void whenAtRest(std::function<void()> show);
  /// Changes the sections. What is being read stays where it is, whatever comes or goes above it;
  /// a list that rests at its top shows what is new there.
  void keepPlace(const std::function<void()>& change);
  /// Says why a load has failed that the user has asked for, while the page is the one in front.
  /// Else it would seem to be about what the user did last.
  void tellFailure(const platform::Error& error, const QString& fallback);

  virtual bool offersSelectAll() const { return false; }
  /// Called whenever the list has become empty, unless it could not be read; null shows nothing.
  virtual ZVEmptyView::Ptr makeEmptyView() { return nullptr; }
  /// Calls follow(): now, or once that may be.
  void refreshWhenShown();
  /// The same, if refreshWhenShown() has been put off.
  void refreshIfPostponed();

  /// Read when the view is made.
  bool shouldUseYellowBar = false;
  bool shouldRefreshAfterViewAppear = false;

 private:
  void observeLists();
  void askAfterChange();
  void ask();
  void loadAgain();
  void loadUnasked(bool refresh);
  /// The page is in front.
  bool isLookedAt() const { return everyMinute_.isActive(); }

  ZVEmptyView::Ptr emptyView_;
  bool tellsFailure_ = false;
  std::shared_ptr<ui::BarItem> checkAllItem_;
  std::shared_ptr<NoticeBar> noticeBar_;
  bool isAskedFor_ = false;  // the newest load, by the user
  bool isRefresh_ = false;   // the newest load, else it brings the next page
  bool isRetry_ = false;     // the newest load: the one before it has failed
  bool asksAgain_ = false;
  platform::Timer everyMinute_;
  platform::Timer afterFailure_;
  platform::Timer pause_;
  platform::Timer atRest_;     // what a load has brought
  platform::Timer postponed_;  // the next load
  platform::Observer observer_{this};
};
