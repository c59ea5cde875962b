#pragma once

#include "app/features/search/SearchResults.h"
#include "app/features/search/ZVSearchHistoryViewController.h"
#include "app/routes/Search.h"
#include "app/shared/pager/ZVContainerDataSource.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/pages/SearchController.h"

class FolderPaths;
class ZVEmptyView;

/// The page below the search bar: rows for what is found by name, up to four tiles each for photos
/// by place and by content, and the history while the text is empty. Results open on the stack of
/// the page that presents the search. Main thread.
class ZVSearchResultViewController final : public ui::ViewController,
                                           public ui::CollectionDataSource,
                                           public ui::CollectionDelegate,
                                           public ui::SearchBarDelegate,
                                           public ui::SearchUpdater,
                                           public ui::SearchControllerDelegate,
                                           public ZVContainerDataSource,
                                           public ZVSearchHistoryViewControllerDelegate {
 public:
  /// Registers the handler of route::Search. Called once at start.
  static void addRoutes(PlaceSearch placeSearch);

  ZVSearchResultViewController(PlaceSearch placeSearch, route::Search events);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;

 private:
  const ListSection& items(int section) const { return results_->sectionObjects()[section]; }
  ui::SearchController& searchController() const;
  ui::ViewController& presenter() const { return *searchController().presenting(); }

  // The search bar
  void updateSearchResults(ui::SearchController& search) override;
  void searchPressed(ui::SearchBar&) override { addSearchHistory(); }
  void didPresentSearch(ui::SearchController&) override;
  void willDismissSearch(ui::SearchController&) override;
  void didDismissSearch(ui::SearchController&) override;
  void zvSearchHistoryViewControllerCellDidClicked(const QString& text) override;
  void zvSearchHistoryViewControllerDidClickCleanHistory() override;
  void addSearchHistory();

  // The grid
  void resultsDidChange(SearchResults::Change change);
  void fileListChange(const platform::Notification& note);
  int numberOfSections(ui::CollectionView&) override { return SearchResults::kSectionCount; }
  int numberOfItemsInSection(ui::CollectionView&, int section) override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  ui::CellPtr viewForElement(ui::CollectionView& list, ui::ElementKind, ui::IndexPath) override;
  std::optional<QSizeF> sizeForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath) override;
  std::optional<QSizeF> headerSizeForSection(ui::CollectionView& list, int section) override;

  // Opening results
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void openPreview(ui::IndexPath path);
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override;
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) override;

  const route::Search events_;
  const std::shared_ptr<SearchResults> results_;
  const std::shared_ptr<ZVSearchHistoryViewController> history_;
  std::shared_ptr<FolderPaths> folderPaths_;
  std::shared_ptr<ui::CollectionView> collectionView_;
  std::shared_ptr<ZVEmptyView> emptyView_;
  /// As they were at the tap: results that come later don't move the preview's pages. Only photos
  /// by content, which are the last, may follow.
  ListSection previewItems_;
  size_t previewedPhotos_ = 0;
  platform::Observer observer_{this};
};
