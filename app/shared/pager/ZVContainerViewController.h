#pragma once

#include "app/common/items/ItemSet.h"
#include "app/shared/pager/PreviewBarLook.h"
#include "app/shared/pager/PreviewViewers.h"
#include "app/shared/pager/ZVContainerDataSource.h"
#include "app/shared/views/transitions/ZVZoomTransitionAnimating.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/lists/CollectionView.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/ToolBar.h"

/// The full-screen preview: pages sideways through the items of its data source and shows each in
/// the first registered viewer that takes it. Only the pages on screen exist. Set it up, then push
/// it. Main thread.
class ZVContainerViewController final : public ZVTransitionViewController,
                                        public ZVZoomTransitionAnimating,
                                        public ui::CollectionDataSource,
                                        public ui::CollectionDelegate {
 public:
  /// For all containers made from now on.
  static void registDefaultAbilityList(PreviewAbilityList abilityList);
  /// Only the base page until a list is registered.
  static PreviewAbilityList defaultAbilityList();
  /// Counts through the sections in order; empty beyond the last item.
  static ListItem itemObjectAtIndex(int index, const ListSections& planarArray,
                                    ui::IndexPath* indexPath = nullptr);

  ZVContainerViewController();

  // Set by the screen that opens it
  void setDataSource(ui::Weak<ZVContainerDataSource> source) { dataSource_ = source; }
  void setDelegate(ui::Weak<ZVContainerDelegate> delegate) { delegate_ = delegate; }
  void setCurrentPreviewItemIndex(int index);
  /// Bits of ZVTransitionStyle; those that the current viewer has too are in force.
  void setDefaultStyle(unsigned style);
  void setZvTransitionAnimationStyle(unsigned style) override { setDefaultStyle(style); }
  /// The opener's selection. With one, a check button adds and removes the current item.
  void setSelectedItems(std::weak_ptr<ItemSet> items);
  /// Shown for every item, instead of the viewer's own.
  void setBottomToolBarItems(ui::BarItems items);
  void setComeFromShare(bool fromShare) { comeFromShare_ = fromShare; }

  int currentPreviewItemIndex() const { return index_; }
  const ListItem& currentPreviewItem() const { return currentItem_; }
  /// Null before the container is on screen.
  ZVPreviewBaseViewController* currentPreviewViewController() const { return currentPage_.get(); }
  std::shared_ptr<ItemSet> selectedItems() const { return selectedItems_.lock(); }
  const std::shared_ptr<ui::ToolBar>& bottomToolBar() const { return bottomToolBar_; }
  const std::shared_ptr<ui::CollectionView>& collectionView() const { return collectionView_; }
  bool isComeFromShare() const { return comeFromShare_; }

  /// Asks the data source again and chooses the viewer anew. Stays on the current item, or on its
  /// index when it is gone; closes when nothing is left.
  void reloadData();
  /// Takes the title and the bar items from the current viewer again.
  void reloadBars();
  bool isFullScreen() const { return fullScreen_; }
  void setFullScreen(bool fullScreen);
  bool hidesStatusBar() const override { return fullScreen_; }
  void checkBottomToolBarHidden();

  // The picker's bar for the quality of videos, above the tool bar
  void setQualityBar(ui::ViewPtr bar);
  const ui::ViewPtr& qualityBar() const { return qualityBar_; }
  void showQualityBarAnimating();
  void hideQualityBarAnimating();
  bool isSelectedVideo() const;
  bool isCurrentPreviewVideo() const;

  std::shared_ptr<ui::ImageView> transitionSourceImageView() override;
  QRectF transitionDestinationImageViewFrame() override;
  QColor transitionSourceBackgroundColor() override { return view()->backgroundColor(); }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;
  void didReceiveMemoryWarning() override { viewers_.dropUnused(); }

 private:
  class PageCell;

  int numberOfItemsInSection(ui::CollectionView&, int section) override;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView&, ui::IndexPath path) override;
  void didEndDisplayingCell(ui::CollectionView&, ui::CollectionCell& cell, ui::IndexPath) override;
  void willBeginDragging(ui::ScrollView&) override;
  void didScroll(ui::ScrollView&) override;

  int itemCount();
  ListItem itemAt(int index);
  int indexOfCurrentItem();
  void loadPages(int index);
  void makeCurrent(int index);
  void renewTap();
  void tellDelegate(int previousIndex);
  void closeIfEmpty();
  void applyStyle();

  // The bars
  void showTitle();
  void showRightItems();
  void toggleSelection();
  void placeBars();

  PreviewViewers viewers_{defaultAbilityList()};
  ui::Weak<ZVContainerDataSource> dataSource_;
  ui::Weak<ZVContainerDelegate> delegate_;
  const std::shared_ptr<ui::FlowLayout> layout_ = std::make_shared<ui::FlowLayout>();
  const std::shared_ptr<ui::CollectionView> collectionView_;
  const std::shared_ptr<ui::ToolBar> bottomToolBar_ = std::make_shared<ui::ToolBar>();
  std::shared_ptr<ui::TapGesture> tap_;
  std::shared_ptr<ui::Button> checkButton_;
  std::shared_ptr<ui::BarItem> checkItem_;
  ui::ViewPtr qualityBar_;
  ui::BarItems bottomToolBarItems_;
  std::weak_ptr<ItemSet> selectedItems_;

  int index_ = 0;
  ListItem currentItem_;
  PreviewPagePtr currentPage_;
  bool isLoaded_ = false;  // offset and index agree
  unsigned defaultStyle_ = kTransitionNone;
  bool fullScreen_ = false;
  bool comeFromShare_ = false;
  PreviewBarLook barLook_;
};
