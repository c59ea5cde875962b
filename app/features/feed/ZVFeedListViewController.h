#pragma once

#include "app/features/feed/FeedLoader.h"
#include "app/features/feed/FeedSectionViews.h"
#include "app/routes/TabPage.h"
#include "app/shared/filelist/FileActionsViewController.h"
#include "app/shared/views/messages/LoadingTip.h"

class ZVFeedRefreshView;

/// What the Recent tab needs to know of the app's start. Either may be empty.
struct FeedLaunch {
  /// The feed that was fetched at the sign-in; empty when none has come.
  std::function<ZelvarFeedList()> takePreloaded = {};
  std::function<bool()> isOverlayShowing = {};
};

/// The Recent tab: one section for each entry of the feed, as rows or as pictures, and one for the
/// shared folders. The header item of a section is its ZVFeedModel. Main thread.
class ZVFeedListViewController final : public FileActionsViewController,
                                       public TabPage,
                                       public FeedLoaderDelegate,
                                       public ZVFeedListMoreItemDelegate,
                                       public ZVFeedListHeaderViewDelegate,
                                       public ZVCollectionViewControllerDelegate {
 public:
  explicit ZVFeedListViewController(FeedLaunch launch = {});

  void beginLoadData(bool refresh) override;
  void removeWithRemoveObjects(const ListSection& items) override;
  void tabBarControllerDidAgainSelected() override;
  void showNewest() override;

  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;

 private:
  /// Null for the sections of the search field and of the load-more footer.
  const ZVFeedModel* feedWrapperAtSection(int section) const;

  // Loading
  CloudLists shownLists() const override {
    return {.kinds = CloudLists::feed | CloudLists::sharedFolders};
  }
  void askForNews(ZelvarSDK::StatusBlock answered) override;
  void follow() override;
  bool isAtTop() const;
  void takeSections();
  void showLoaded();
  void feedDidChange() override { showLoaded(); }
  void feedDidEndLoading(bool hasMore, const platform::Error& error) override;
  void refreshAction();
  ZVEmptyView::Ptr makeEmptyView() override;

  // The list
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  ListViewClass headerClass() const override { return ListViewClass::of<ZVFeedListHeaderView>(); }
  using FileActionsViewController::cellForItemAtIndexPath;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;
  ui::CellPtr viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                             ui::IndexPath path) override;
  ui::CellPtr entryFooter(const ZVFeedModel& model);
  std::optional<QSizeF> sizeForItemAtIndexPath(ui::CollectionView& list,
                                               ui::IndexPath path) override;
  std::optional<double> itemSpacingForSection(ui::CollectionView& list, int section) override;
  std::optional<QSizeF> footerSizeForSection(ui::CollectionView& list, int section) override;

  // Taps and menus
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didTouchMoreItemAtIndexPath(ui::IndexPath path) override;
  void didPressedHeaderView(ZVFeedListHeaderView& header) override;
  void didPressedPulldownButtonAtHeaderView(ZVFeedListHeaderView& header) override;
  void searchControllerDidShow() override;
  DropDownBlocks actionBlocksForDropDownWithCell(ZVBaseListCollectionViewCell& cell) override;
  DropDownBlocks actionBlocksAt(ui::IndexPath path);
  std::function<void()> hideAction(const ZVFeedModel& model, const ListItem& item);
  void gotoFeedDetailPage(int section);

  const FeedLaunch launch_;
  const std::shared_ptr<FeedLoader> loader_ = std::make_shared<FeedLoader>(this);
  /// Ends the load whose sections are still to be shown.
  std::function<void()> endLoad_;
  std::shared_ptr<ZVFeedRefreshView> refreshButton_;
  LoadingTip loadingTip_;
  platform::DelayedCalls calls_;
  platform::Timer afterLoad_;
  platform::Observer observer_{this};
};
