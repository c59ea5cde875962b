#include "app/features/files/ZVTypeFrameViewController.h"

#include "app/features/files/categories/ZVDocumentViewController.h"
#include "app/features/files/categories/ZVTypeImageViewController.h"
#include "app/features/files/categories/ZVTypeNoteViewController.h"
#include "app/features/files/categories/ZVTypeVideoViewController.h"
#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/features/files/music/ZVTypeMusicViewController.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/transfers/ZVTaskBarButtonItemManager.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "platform/ui/pages/NavigationItem.h"

namespace {

template <class List>
std::shared_ptr<BrowserListViewController> make() {
  return std::make_shared<List>();
}

struct CategoryTab {
  const char* title;
  std::shared_ptr<BrowserListViewController> (*makeList)();
  int64_t touchCode;
};

constexpr std::array<CategoryTab, ZVTypeFrameViewController::kTabCount> kTabs{{
    {"全部", make<ZVDirectoryViewController>, 31006},
    {"文档", make<ZVDocumentViewController>, 31009},
    {"图片", make<ZVTypeImageViewController>, 31017},
    {"视频", make<ZVTypeVideoViewController>, 31022},
    {"笔记", make<ZVTypeNoteViewController>, 31025},
    {"音乐", make<ZVTypeMusicViewController>, 31028},
}};

}  // namespace

void ZVTypeFrameViewController::viewDidLoad() {
  setAdjustsScrollInsets(false);  // the strip is a scroll view
  navigationItem()->setBackTitle("");
  makeBarItems();
  setupNavigationItem();
  setupSegmentedView();
  setActiveIndex(0);
}

void ZVTypeFrameViewController::viewDidLayoutSubviews() {
  segmentedView_->setFrame(
      QRectF(0, topGuideLength() + noticeBarHeight_, view()->width(), kSegmentViewHeight));
  if (const auto& list = currentViewController()) list->setBarInsets(barInsets());
}

void ZVTypeFrameViewController::viewWillDisappear(bool) {
  titleMenu_.close(false);
}

void ZVTypeFrameViewController::didReceiveMemoryWarning() {
  for (int index = 0; index < kTabCount; ++index) {
    if (index != activeIndex_) typeArray_[index] = nullptr;
  }
}

// --- The tabs ---

void ZVTypeFrameViewController::setupSegmentedView() {
  QStringList titles;
  for (const CategoryTab& tab : kTabs) titles << tab.title;
  segmentedView_ = view()->add(
      std::make_shared<SegmentedView>(QRectF(0, 0, view()->width(), kSegmentViewHeight)));
  segmentedView_->setSectionTitles(titles);
  segmentedView_->setAction(
      weakly([this](SegmentedView& strip) { segmentAction(strip.selectedIndex()); }));
}

void ZVTypeFrameViewController::segmentAction(int index) {
  if (index == activeIndex_) return;
  setActiveIndex(index);
  reportTouch(kTabs[index].touchCode);
}

void ZVTypeFrameViewController::setActiveIndex(int index) {
  const ui::ViewPtr& own = view();
  setEditing(false);
  if (const auto& shown = currentViewController()) {
    if (index == activeIndex_) return;
    shown->removeFromParent();
  }
  titleLoadingView()->stopAnimating();  // the list that started it can no longer reach it
  activeIndex_ = index;
  if (segmentedView_->selectedIndex() != index) segmentedView_->setSelectedIndex(index, true);

  auto& list = typeArray_[index];
  if (!list) list = kTabs[index].makeList();
  list->setSearchDelegate(this);
  addChild(list);
  list->view()->setFrame(own->bounds());
  list->view()->setResizing(ui::kFills);
  list->setBarInsets(barInsets());
  own->insertBelow(list->view(), segmentedView_.get());
  updateEditButton();
}

void ZVTypeFrameViewController::setNoticeBarHeight(double height) {
  noticeBarHeight_ = height;
  view()->setNeedsLayout();
}

void ZVTypeFrameViewController::tabBarControllerDidAgainSelected() {
  if (const auto& list = currentViewController()) list->scrollToTop();
}

// --- The navigation bar ---

void ZVTypeFrameViewController::makeBarItems() {
  titleView_ = std::make_shared<LoadingTitleView>("文件");
  titleMenu_.attach(*titleView_, weakly([this](ui::Control&) {
    titleMenu_.toggle(*this, *currentViewController(), true);
  }));
  taskItem_ = ZVTaskBarButtonItemManager::instance()->taskBarButtonItem();
  editRightBarItem_ =
      editBarButtonItemWithTaget(weakly([this](ui::BarItem&) { setEditing(!editing_); }));
  uploadItem_ = uploadBarButtonItemWithTaget(weakly([this](ui::BarItem&) { uploadAction(); }));
  checkAllBarButtonItem_ = checkedAllBarButtonItemWithTaget(
      weakly([this](ui::BarItem& sender) { currentViewController()->checkAllAction(sender); }));
}

void ZVTypeFrameViewController::setupNavigationItem() {
  const auto bar = navigationItem();
  editRightBarItem_->setSelected(editing_);
  bar->setTitleView(editing_ ? nullptr : titleView_);
  bar->setLeftItem(editing_ ? checkAllBarButtonItem_ : taskItem_);
  bar->setRightItems(editing_ ? ui::BarItems{editRightBarItem_}
                              : ui::BarItems{editRightBarItem_, uploadItem_});
}

XKActivityIndicatorView* ZVTypeFrameViewController::titleLoadingView() const {
  return titleView_->titleLoadingView().get();
}

void ZVTypeFrameViewController::willDismissWithSelectedObject(ZVTitleChouseView&,
                                                              const ZVTCbjectPtr& entry) {
  if (const int64_t code = titleMenu_.apply(entry, *currentViewController())) {
    reportTouch(code);
  }
}

void ZVTypeFrameViewController::uploadAction() {
  titleMenu_.close(false);
  ZVDirectoryViewController::showAddSheet(*uploadItem_, *this, nullptr);
}

// --- Edit mode ---

void ZVTypeFrameViewController::setEditing(bool editing) {
  if (std::exchange(editing_, editing) == editing) return;
  titleMenu_.close(false);
  currentViewController()->setEditing(editing);
  setupNavigationItem();
}

void ZVTypeFrameViewController::updateEditButton() {
  const BrowserListViewController& list = *currentViewController();
  // It is the way out, too.
  editRightBarItem_->setEnabled(list.isEditable() && (list.hasData() || editing_));
}

bool ZVTypeFrameViewController::checkAllCheckedAndLeftBarTitle() {
  const bool all = currentViewController()->areAllItemsSelected();
  checkAllBarButtonItem_->setSelected(all);
  updateEditButton();
  return all;
}

// --- The zoom into a preview is the list's ---

std::shared_ptr<ui::ImageView> ZVTypeFrameViewController::transitionSourceImageView() {
  return currentViewController()->transitionSourceImageView();
}

QRectF ZVTypeFrameViewController::transitionDestinationImageViewFrame() {
  return currentViewController()->transitionDestinationImageViewFrame();
}

QColor ZVTypeFrameViewController::transitionSourceBackgroundColor() {
  return currentViewController()->transitionSourceBackgroundColor();
}
