#include "app/features/sharedfolders/ZVShareDocChooseViewController.h"

#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/pages/NavigationController.h"

using KindPage = ZVShareDocChooseViewController;

namespace {

constexpr QSizeF kSegmentsSize(2 * 62, 29);

}  // namespace

KindPage::ZVShareDocChooseViewController(ui::Weak<ZVShareDocChooseProtocol> shareDelegate)
    : ZVChooseZelvarFileViewController(std::move(shareDelegate), nullptr) {
  setTitle("选择Zelvar文件");
}

void KindPage::viewDidLoad() {
  ZVChooseZelvarFileViewController::viewDidLoad();
  const auto tabs = std::make_shared<ui::SegmentedControl>(QStringList{"Zelvar", "本地"});
  tabs->setFrame({QPointF(), kSegmentsSize});
  tabs->setTintColor(Qt::white);
  tabs->setBackgroundColor(navigationController()->bar().look().background);
  tabs->on(ui::ControlEvent::valueChanged, weakly([this, &self = *tabs](ui::Control&) {
             showLocalTab(self.selectedIndex() == 1);
           }));
  navigationItem()->setTitleView(tabs);
}

/// The local tab fills the page, so the same bars cover it.
void KindPage::viewWillLayoutSubviews() {
  if (imagePicker_ && imagePicker_->barInsets() != barInsets()) {
    imagePicker_->setBarInsets(barInsets());
  }
}

void KindPage::showLocalTab(bool shows) {
  if (!imagePicker_) {
    imagePicker_ =
        std::make_shared<ZVImagePickerViewController>(ZVImagePickerViewController::Options{
            .isFromShareAlbum = true, .hideCloudIcon = true, .delegate = this});
    addChild(imagePicker_);
    imagePicker_->view()->setFrame(view()->bounds());
    imagePicker_->view()->setResizing(ui::kFills);
    view()->insertAbove(imagePicker_->view(), collectionView().get());
    view()->setNeedsLayout();
  }
  collectionView()->setHidden(shows);
  imagePicker_->view()->setHidden(!shows);
}

ZVAssetInfoList KindPage::localItems() {
  return imagePicker_ ? imagePicker_->selectedAssets() : ZVAssetInfoList();
}

ZVUploadQuality KindPage::uploadQuality() const {
  return imagePicker_ ? imagePicker_->needCompress() : ZVUploadQuality::original;
}

void KindPage::clearSelectItems() {
  if (imagePicker_) {
    imagePicker_->selectedSet().clear();
    imagePicker_->thumbReloadSelectedStyleAnimated(false);
  }
  ZVChooseZelvarFileViewController::clearSelectItems();
}

std::shared_ptr<ui::ImageView> KindPage::transitionSourceImageView() {
  return imagePicker_ ? imagePicker_->transitionSourceImageView() : nullptr;
}

QRectF KindPage::transitionDestinationImageViewFrame() {
  return imagePicker_ ? imagePicker_->transitionDestinationImageViewFrame() : QRectF();
}
