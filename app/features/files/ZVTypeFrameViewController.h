#pragma once

#include <array>

#include "app/features/files/BrowserListViewController.h"
#include "app/features/files/TitleMenu.h"
#include "app/routes/TabPage.h"
#include "app/shared/views/controls/SegmentedView.h"

/// The root of the Files tab: a strip of six categories over the list of the chosen one. It owns
/// the navigation bar for all of them; each list is made when it is first shown. Main thread.
class ZVTypeFrameViewController final : public ui::ViewController,
                                        public TabHost,
                                        public TabPage,
                                        public ZVTitleChouseViewDelegate,
                                        public ZVZoomTransitionAnimating,
                                        public ZVCollectionViewControllerDelegate {
 public:
  static constexpr int kTabCount = 6;

  int activeIndex() const { return activeIndex_; }
  /// Leaves edit mode.
  void setActiveIndex(int index);
  /// Null until the view is loaded.
  const std::shared_ptr<BrowserListViewController>& currentViewController() const {
    return typeArray_[activeIndex_];
  }
  /// The current list has another answer to isEditable() or hasData().
  void updateEditButton();

  bool isEditing() const override { return editing_; }
  void setEditing(bool editing) override;
  bool checkAllCheckedAndLeftBarTitle() override;
  XKActivityIndicatorView* titleLoadingView() const override;
  void setNoticeBarHeight(double height) override;
  void tabBarControllerDidAgainSelected() override;

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;
  void viewWillDisappear(bool animated) override;
  void didReceiveMemoryWarning() override;

 private:
  void makeBarItems();
  void setupNavigationItem();
  void setupSegmentedView();
  void segmentAction(int index);
  void uploadAction();

  void willDismissWithSelectedObject(ZVTitleChouseView&, const ZVTCbjectPtr& entry) override;
  void searchControllerDidShow() override { segmentedView_->setHidden(true); }
  void searchControllerWillHide() override { segmentedView_->setHidden(false); }
  ui::ViewController* searchParentViewController() override { return this; }
  std::shared_ptr<ui::ImageView> transitionSourceImageView() override;
  QRectF transitionDestinationImageViewFrame() override;
  QColor transitionSourceBackgroundColor() override;

  std::array<std::shared_ptr<BrowserListViewController>, kTabCount> typeArray_;
  int activeIndex_ = 0;
  bool editing_ = false;
  double noticeBarHeight_ = 0;
  std::shared_ptr<SegmentedView> segmentedView_;
  std::shared_ptr<LoadingTitleView> titleView_;
  TitleMenu titleMenu_;
  std::shared_ptr<ui::BarItem> editRightBarItem_;
  std::shared_ptr<ui::BarItem> uploadItem_;
  std::shared_ptr<ui::BarItem> checkAllBarButtonItem_;
  std::shared_ptr<ui::BarItem> taskItem_;
};
