#pragma once

#include "app/shared/pager/ZVContainerDataSource.h"
#include "app/shared/screens/cells/ZVCollectionResuableFooterView.h"
#include "app/shared/screens/cells/ZVCollectionResuableHeaderView.h"
#include "app/shared/screens/cells/ZVCollectionViewCell.h"
#include "app/shared/screens/cells/ZVReusableSearchHeader.h"
#include "app/shared/screens/list/SlideSelection.h"
#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"
#include "app/shared/views/transitions/ZVZoomTransitionAnimating.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/pages/ViewController.h"

class FastScroller;
class GridZoom;
class ListPreview;
class LoadingTitleView;
class ZVSlider;

/// A class of cells or section views, and the name under which a list knows it.
struct ListViewClass {
  std::string name;
  ui::CollectionView::Maker make;

  template <class T>
  static ListViewClass of() {
    return {typeid(T).name(), [] { return std::make_shared<T>(); }};
  }
};

/// What the list can reload by itself.
enum ListRefresh : unsigned { kRefreshNone = 0, kRefreshTop = 1, kRefreshBottom = 2 };

/// The fast-scroll handle beside a list.
enum class IndicatorSliderStyle { none = 0, plain = 1, withText = 2 };

/// Follows the search that a list's search header opens.
class ZVCollectionViewControllerDelegate {
 public:
  virtual ~ZVCollectionViewControllerDelegate() = default;
  virtual void searchControllerDidShow() {}
  virtual void searchControllerWillHide() {}
  virtual void searchControllerDidHide() {}
  /// The page that presents the search; null for the list itself.
  virtual ui::ViewController* searchParentViewController() { return nullptr; }
};

/// Every list and grid of the client: sections of items under headers, loaded page by page, with an
/// edit mode for choosing items. A screen sets its switches in its constructor, names its cell
/// class, loads in beginLoadData() and ends with endLoadData(). Main thread.
class ZVCollectionViewController : public ui::ViewController,
                                   public ui::CollectionDataSource,
                                   public ui::CollectionDelegate,
                                   public ZVReusableSearchHeaderDelegate,
                                   public ZVCollectionResuableHeaderViewDelegate,
                                   public ZVCollectionViewCellDelegate,
                                   public ZVContainerDelegate,
                                   public ZVZoomTransitionAnimating {
 public:
  ZVCollectionViewController();
  ~ZVCollectionViewController() override;

  const std::shared_ptr<ui::CollectionView>& collectionView() const { return collectionView_; }
  /// Null before the view is there, or when a screen has put in a layout of another kind.
  ZVCollectionViewFlowLayout* currentLayout() const;

  // The data. Screens hand over theirs; empty sections for what lies on top come in by themselves.
  // Given sectionArray() or headersArray() itself, a setter changes nothing.
  void setSectionArray(const ListSections& sections);
  void setHeadersArray(const std::vector<ListHeader>& headers);
  /// Sorts or filters in place: `edit` gets the data sections, without the empty ones on top.
  void editSections(const std::function<void(ListSections& sections)>& edit);
  const ListSections& sectionArray() const { return sectionArray_; }
  const std::vector<ListHeader>& headersArray() const { return headersArray_; }
  /// All items in order.
  ListSection itemArray() const;
  size_t itemCount() const;
  /// Changes whenever the sections do, so that what is derived from them can be kept.
  uint64_t sectionsVersion() const { return sectionsVersion_; }
  /// Invalid paths give an empty item.
  ListItem itemAt(ui::IndexPath path) const;
  bool hasData() const { return sectionCount() > topEmptySectionCount; }
  void removeSectionDatas(const std::set<int>& sections);
  /// Leaves the selection alone.
  void deleteItemInSet(const ItemSet& items, bool animated);

  // Loading
  /// Everything anew, or the next page.
  void startLoad(bool refresh);
  /// Screens ask for their data here and call the base. Called by startLoad() alone.
  virtual void beginLoadData(bool refresh);
  virtual void endLoadData(bool hasMore, const platform::Error& error);
  bool hasMore() const { return hasMore_; }
  bool isLoading() const { return isLoading_; }
  /// Why the last load has failed, until the next one begins.
  const platform::Error& loadError() const { return loadError_; }
  bool hasLoadFailed() const { return bool(loadError_); }
  virtual void reloadThumbData();
  /// Another layout class, or another screen size.
  virtual void refreshLayout();
  /// To the first item; what lies on top is scrolled away where the list is long enough.
  void scrollToTop();

  // Edit mode
  bool isEditing() const { return editing_; }
  virtual void setEditing(bool editing, bool animated = false, ui::Finished completion = {});
  /// Change it, then call thumbReloadSelectedStyleAnimated().
  ItemSet& selectedSet() { return selectedSet_; }
  /// For a list that was loaded anew: nobody means what he no longer sees. The selected items get
  /// the names and folders that they have now.
  void selectOnlyListed();
  /// Selects the item, or takes it out.
  virtual void thumbSelectItemWithIndexPath(ui::IndexPath path);
  /// Brings marks, headers and title up to date with the selection.
  virtual void thumbReloadSelectedStyleAnimated(bool animated);
  bool isCurrentSectionAllSelected(int section) const;

  // Bars
  void setTitle(const QString& title) override;
  const QString& originalTitle() const { return originalTitle_; }
  virtual void refreshTitle();
  /// Null unless the screen wants the title with a spinner.
  const std::shared_ptr<LoadingTitleView>& loadingTitleView() const { return loadingTitleView_; }
  /// Turns while everything is being loaded; null where there is none.
  virtual XKActivityIndicatorView* titleLoadingView() const;
  /// Turns edit mode on and off.
  std::shared_ptr<ui::BarItem> defaultEditButtonItem();
  const std::shared_ptr<ui::ToolBar>& bottomToolBar();
  void setBottomToolBarItems(const ui::BarItems& items);
  const ui::BarItems& bottomToolBarItems() const { return bottomToolBarItems_; }

  // Zoom, fast scroll and search
  /// Null without shouldUseZoomPinch.
  const std::shared_ptr<GridZoom>& gridZoom() const { return gridZoom_; }
  /// Null without a style, and until the screen has appeared.
  ZVSlider* indicatorSlider() const;
  void setSearchDelegate(ui::Weak<ZVCollectionViewControllerDelegate> delegate) {
    searchDelegate_ = delegate;
  }

  // The preview, which a tap on a cloud file or on a photo of the phone opens
  virtual bool shouldPushToContainerViewController() const;
  virtual bool containerCanPreviewObject(const ListItem& item) const;
  void scrollFromIndex(ZVContainerViewController& container, int from, int to,
                       const ListItem& object) override;
  std::shared_ptr<ui::ImageView> transitionSourceImageView() override;
  QRectF transitionDestinationImageViewFrame() override;
  QColor transitionSourceBackgroundColor() override;

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewDidLayoutSubviews() override;
  void barInsetsChanged() override;

 protected:
  // Switches, for constructors. The first group is read when the view is made.
  int topEmptySectionCount = 0;  // sections on top that only carry a header
  double topIndent = 0;          // their height: scrolled away at first, never left half in sight
  bool shouldUseLoadingTitleView = false;
  bool shouldUseSearchHeader = false;
  bool shouldUseSlideSelect = false;
  bool shouldUseZoomPinch = false;
  IndicatorSliderStyle indicatorSliderStyle = IndicatorSliderStyle::none;
  bool shouldPreloadThumb = false;
  unsigned refreshType = kRefreshNone;
  bool selectedUseCheckButton = false;  // a tap beside the mark is left to the screen
  bool longPressToEditingEnabled = false;

  // The classes of the screen
  virtual ListViewClass cellClass() const { return ListViewClass::of<ZVCollectionViewCell>(); }
  virtual ListViewClass headerClass() const {
    return ListViewClass::of<ZVCollectionResuableHeaderView>();
  }
  virtual std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const {
    return std::make_shared<ZVCollectionViewFlowLayout>();
  }

  // Hooks
  virtual void reloadThumbDataToViewWillAppear() {}
  virtual void reloadThumbDataToViewDidAppear();
  virtual void orientationRotated() {}
  virtual void makeToolBarItems() {}
  /// The preview for a tapped item, about to be pushed. A screen may add its own bars to it.
  virtual std::shared_ptr<ZVContainerViewController> makeContainer(ui::IndexPath path);
  /// While a finger slides over the cells, about ten times a second.
  virtual void sliderMutableSelectDidReloadData();
  /// The list flies past under a fast-scroll handle.
  virtual bool isScrolledFast() const;
  /// Sets the handle's text, for the first item of the section beside it.
  virtual void resetSlider(ZVSlider&, const ListItem&) {}
  /// Also after a zoom that was cancelled.
  virtual void zoomPinchDidFinish() {}
  virtual void scrollViewDidEndScroll();
  bool isBottomRefreshing() const;
  /// Takes a cell of this class and sets it up.
  std::shared_ptr<ZVCollectionViewCell> cellForItemAtIndexPath(ui::IndexPath path,
                                                               const std::string& className);
  bool isLastSectionAndHaveBottomRefresh(int section) const;
  /// The height of navigation bar and status bar.
  double contentPostionY() const;

  // The list's data source and delegate
  int numberOfSections(ui::CollectionView&) override;
  int numberOfItemsInSection(ui::CollectionView&, int section) override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;
  ui::CellPtr viewForElement(ui::CollectionView&, ui::ElementKind kind,
                             ui::IndexPath path) override;
  std::optional<QSizeF> headerSizeForSection(ui::CollectionView&, int section) override;
  std::optional<QSizeF> footerSizeForSection(ui::CollectionView&, int section) override;
  std::optional<QMarginsF> insetForSection(ui::CollectionView&, int section) override;
  void willDisplayCell(ui::CollectionView&, ui::CollectionCell&, ui::IndexPath) override;
  void didEndDisplayingCell(ui::CollectionView&, ui::CollectionCell&, ui::IndexPath) override;
  void didSelectItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;
  void didScroll(ui::ScrollView&) override;
  void didEndDragging(ui::ScrollView&, bool decelerates) override;
  void didEndDecelerating(ui::ScrollView&) override;
  void searchReusableHeaderDidClicked(ZVReusableSearchHeader&) override;
  void willBeginDragging(ui::ScrollView&) override;
  void willEndDragging(ui::ScrollView&, QPointF velocity, QPointF& target) override;
  void didCheckedWithButton(ZVCollectionViewCell& cell, ui::Button&) override;
  void didLongPressedCollectionViewCell(ZVCollectionViewCell& cell) override;
  void didSelectedWithSectionIndex(ZVCollectionResuableHeaderView&, int section,
                                   bool isSelected) override;
  /// Also after entries have gone. Not while a load runs.
  void loadNextPageIfShort();
  bool isEndInSight(double shownEnd) const;

 private:
  int sectionCount() const { return static_cast<int>(sectionArray_.size()); }
  void sectionsWillChange();
  void configThumbViewController();
  void addGridZoom();
  void addIndicatorSlider();
  void preloadThumbFile();
  void addSlideSelection();
  void slid(const SlideGesture& pan);
  void markCells(bool animated);
  /// The offset that hides what lies on top, such as the search field.
  double pastTop() const;
  void scrollPastTop();
  ui::CellPtr searchHeader();
  ui::CellPtr footer();
  void openPreview(ui::IndexPath path);

  std::shared_ptr<ui::CollectionView> collectionView_;
  ListSections sectionArray_;
  std::vector<ListHeader> headersArray_;
  uint64_t sectionsVersion_ = 0;
  ItemSet selectedSet_;
  const std::shared_ptr<ListPreview> preview_;
  std::shared_ptr<SlideSelection> slideSelection_;
  std::shared_ptr<SlideGesture> thumbSliderPanGesture_;
  std::shared_ptr<GridZoom> gridZoom_;
  std::shared_ptr<FastScroller> fastScroller_;
  ui::Weak<ZVCollectionViewControllerDelegate> searchDelegate_;

  std::shared_ptr<LoadingTitleView> loadingTitleView_;
  std::shared_ptr<ui::ToolBar> bottomToolBar_;
  double toolBarRoom_ = 0;  // of the list's inset
  ui::BarItems bottomToolBarItems_;
  std::weak_ptr<ui::BarItem> editItemDefault_;
  std::weak_ptr<ZVCollectionResuableFooterView> bottomRefreshReusableView_;
  std::shared_ptr<ZVReusableSearchHeader> searchHeader_;
  QString originalTitle_;

  QPointF beginDraggingOffSet_;
  bool hasMore_ = true;
  bool isLoading_ = false;
  platform::Error loadError_;
  bool editing_ = false;
  bool isPastTop_ = false;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
