#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kBarHeight = 44;
constexpr double kQualityBarSeconds = 0.3;
const QTransform kQualityBarAway = QTransform::fromTranslate(0, 2 * kBarHeight);

bool isVideoAsset(const ListItem& item) {
  const auto asset = item.as<ZVAssetInfo>();
  return asset && asset->type() == ZVAssetInfo::Type::video;
}

}  // namespace

// --- Navigation bar ---

void ZVContainerViewController::reloadBars() {
  showTitle();
  showRightItems();
  const bool fromViewer = bottomToolBarItems_.empty() && currentPage_;
  const ui::BarItems& items = fromViewer ? currentPage_->toolbarItems() : bottomToolBarItems_;
  if (items != bottomToolBar_->items()) bottomToolBar_->setItems(items);
  checkBottomToolBarHidden();
}

void ZVContainerViewController::showTitle() {
  if (!currentPage_) return;
  setTitle(currentPage_->title());
  std::shared_ptr<ui::Label> label;
  if (!currentPage_->attributedTitle().empty()) {
    label = std::make_shared<ui::Label>();
    label->setLines(2);
    label->setAlignment(Qt::AlignHCenter);
    label->setRuns(currentPage_->attributedTitle());
    label->setFrame({0, 0, 200, kBarHeight});
  }
  navigationItem()->setTitleView(label);
}

void ZVContainerViewController::showRightItems() {
  if (const auto selection = selectedItems()) {
    checkButton_->setSelected(selection->contains(currentItem_));
    return navigationItem()->setRightItem(checkItem_);
  }
  if (!currentPage_) return navigationItem()->setRightItems({});
  for (const auto& item : currentPage_->rightBarButtonItems()) {
    item->setEnabled(!currentPage_->showsEmptyView());
  }
  navigationItem()->setRightItems(currentPage_->rightBarButtonItems());
}

// --- Selection ---

void ZVContainerViewController::setSelectedItems(std::weak_ptr<ItemSet> items) {
  selectedItems_ = std::move(items);
  checkButton_ = std::make_shared<ui::Button>(ui::Image::named("preview_check_off"),
                                              weakly([this](ui::Control&) { toggleSelection(); }));
  checkButton_->setImage(ui::Image::named("upload_check_l_on"), ui::ButtonState::selected);
  checkButton_->setFrame({0, 0, 32, kBarHeight});
  checkItem_ = ui::BarItem::custom(checkButton_);
  showRightItems();
}

void ZVContainerViewController::toggleSelection() {
  const auto selection = selectedItems();
  if (!selection || !currentItem_) return;
  if (!selection->remove(currentItem_)) selection->add(currentItem_);
  checkButton_->setSelected(selection->contains(currentItem_));
  const auto delegate = delegate_.lock();
  if (delegate) delegate->containerDidSelectItemAtIndexPath(*this, {0, index_});
}

// --- Tool bar and full screen ---

void ZVContainerViewController::placeBars() {
  const QRectF frame(0, view()->height() - kBarHeight, view()->width(), kBarHeight);
  bottomToolBar_->setFrame(frame);
  if (!qualityBar_) return;
  // By bounds and centre, which its sliding leaves alone.
  qualityBar_->setBounds({{}, frame.size()});
  qualityBar_->setCenter(frame.center() - QPointF(0, kBarHeight));
}

void ZVContainerViewController::setBottomToolBarItems(ui::BarItems items) {
  bottomToolBarItems_ = std::move(items);
  reloadBars();
}

void ZVContainerViewController::checkBottomToolBarHidden() {
  const bool unwanted = currentPage_ && currentPage_->isHidesBottomToolBar();
  bottomToolBar_->setHidden(unwanted || bottomToolBar_->items().empty() || fullScreen_);
}

void ZVContainerViewController::setFullScreen(bool fullScreen) {
  fullScreen_ = fullScreen;
  checkBottomToolBarHidden();
  if (currentPage_) currentPage_->setFullScreen(fullScreen);
  view()->setBackgroundColor(fullScreen ? Qt::black : Qt::white);
  if (const auto navigation = barLook_.currentNav()) navigation->setBarHidden(fullScreen, false);
  if (!qualityBar_) return;
  qualityBar_->setHidden(fullScreen || !isCurrentPreviewVideo() || !isSelectedVideo());
}

// --- Quality bar ---

void ZVContainerViewController::setQualityBar(ui::ViewPtr bar) {
  if (qualityBar_) qualityBar_->removeFromParent();
  qualityBar_ = std::move(bar);
  if (!qualityBar_) return;
  view()->insertBelow(qualityBar_, bottomToolBar_.get());
  placeBars();
}

void ZVContainerViewController::showQualityBarAnimating() {
  if (!qualityBar_ || fullScreen_) return;
  if (qualityBar_->isHidden()) {
    qualityBar_->setHidden(false);
    qualityBar_->setTransform(kQualityBarAway);
  }
  ui::animate(kQualityBarSeconds, [&] { qualityBar_->setTransform({}); });
}

void ZVContainerViewController::hideQualityBarAnimating() {
  if (!qualityBar_ || qualityBar_->isHidden()) return;
  ui::animate(
      kQualityBarSeconds, [&] { qualityBar_->setTransform(kQualityBarAway); },
      [bar = qualityBar_](bool) {
        if (bar->transform().isIdentity()) return;  // shown again meanwhile
        bar->setTransform({});
        bar->setHidden(true);
      });
}

bool ZVContainerViewController::isSelectedVideo() const {
  const auto selection = selectedItems();
  return selection && std::ranges::any_of(selection->items(), isVideoAsset);
}

bool ZVContainerViewController::isCurrentPreviewVideo() const {
  return isVideoAsset(currentItem_);
}
