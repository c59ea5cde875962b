#include "app/features/photos/cleaner/ZVPhotoCleanerViewController.h"

#include "app/common/device/ZVUtil.h"
#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/features/photos/cleaner/ZVPhotoPickerHeaderView.h"
#include "app/features/photos/cleaner/ZVPhotosCleaningViewController.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/picker/UploadAlbumAuthorizationViewController.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/NavigationController.h"

using cleaner::kToolBarHeight;

namespace {

const QString kTitle = QStringLiteral("清理已备份照片");
constexpr double kHeaderHeight = ZVPhotoPickerHeaderView::kHeight;
constexpr double kEmptyViewRaise = 128;
constexpr double kLeastMegabytesForGauge = 66;
constexpr int64_t kCleanTouchEvent = 33018;

}  // namespace

void ZVPhotoCleanerViewController::viewDidLoad() {
  StoredPhotosViewController::viewDidLoad();
  if (title().isEmpty()) setTitle(kTitle);
  collectionView()->addToInset({0, kHeaderHeight, 0, kToolBarHeight});
  contentHeaderView_ = collectionView()->add(std::make_shared<ZVPhotoPickerHeaderView>());
  addToolBar();
  if (!ZVAlbumsManager::albumLibraryAccessible()) {
    UploadAlbumAuthorizationViewController::showOver(*this);
  }
  mediaStorage_->reloadData();
}

void ZVPhotoCleanerViewController::addToolBar() {
  toolBar_ = view()->add(std::make_shared<ui::ImageView>(ui::Image::named("tab_bg.png")));
  selectionButton_ = toolBar_->add(cleaner::makeSelectionButton(Qt::AlignLeft));
  selectionButton_->setTitleColor(colors::link);
  selectionButton_->onTap(weakly([this](ui::Control&) { selectAction(); }));
  cleaningButton_ = toolBar_->add(cleaner::makeBlueButton("清理"));
  cleaningButton_->onTap(weakly([this](ui::Control&) { cleanAction(); }));
}

void ZVPhotoCleanerViewController::viewDidLayoutSubviews() {
  StoredPhotosViewController::viewDidLayoutSubviews();
  const double width = view()->width();
  contentHeaderView_->setFrame({0, -kHeaderHeight, width, kHeaderHeight});
  toolBar_->setFrame({0, view()->height() - kToolBarHeight, width, kToolBarHeight});
  selectionButton_->setFrame({10, 0, selectionButton_->width(), kToolBarHeight});
  cleaningButton_->setFrame({width - 110, (kToolBarHeight - 36) / 2, 100, 36});
  if (emptyView())
    emptyView()->setCenter(view()->bounds().center() -
                           QPointF(0, kEmptyViewRaise + kHeaderHeight / 2));
}

void ZVPhotoCleanerViewController::viewWillAppear(bool animated) {
  StoredPhotosViewController::viewWillAppear(animated);
  ui::NavigationController* const navigation = navigationController();
  if (!navigation || previousBarLook_) return;
  ui::BarLook look = previousBarLook_.emplace(navigation->bar().look());
  look.translucent = false;
  look.backgroundImage = imageWithSize({1, 1}, colors::previewBar);
  navigation->bar().setLook(look);
}

void ZVPhotoCleanerViewController::viewWillDisappear(bool animated) {
  StoredPhotosViewController::viewWillDisappear(animated);
  setShowLoadingIndicator(false);
  ui::NavigationController* const navigation = navigationController();
  if (!navigation || !previousBarLook_ || navigation->pages().back().get() == this) return;
  navigation->bar().setLook(*std::exchange(previousBarLook_, std::nullopt));
}

/// Bar and header are one blue area, which a pull would tear apart.
void ZVPhotoCleanerViewController::didScroll(ui::ScrollView& list) {
  StoredPhotosViewController::didScroll(list);
  const QPointF top = list.smallestOffset();
  if (list.offset().y() < top.y()) list.setBounds({top, list.size()});
}

ZVEmptyView::Ptr ZVPhotoCleanerViewController::makeEmptyView() {
  view()->setNeedsLayout();
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_photo"), "没有新备份的照片",
                                         {});
}

// ---- The storage.

void ZVPhotoCleanerViewController::mediaStorageDidUpdatePhotos(ZVPhotoCleanerStorage& storage) {
  StoredPhotosViewController::mediaStorageDidUpdatePhotos(storage);
  const bool hasPhotos = storage.numberOfPhotos() > 0;
  const bool isAccessible = ZVAlbumsManager::albumLibraryAccessible();
  setShowLoadingIndicator(isVerifying_ || (!storage.didSynchronized() && isAccessible));
  if (emptyView()) emptyView()->setHidden(loadingTip_.isShown());
  toolBar_->setTakesTouches(hasPhotos);
  contentHeaderView_->setHidden(!hasPhotos);
  // The header with the photos says it in its place, unless the page about access covers it.
  setTitle(hasPhotos && isAccessible ? QString() : kTitle);
  if (hasPhotos && std::exchange(selectAllInit_, false)) storage.selectAllItems();
}

void ZVPhotoCleanerViewController::updateControls() {
  cleaner::showSelection(*selectionButton_, *mediaStorage_);
  cleaner::showCount(*cleaningButton_, mediaStorage_->selectedPhotos().size());
  if (isCleaning_) cleaningButton_->setEnabled(false);
  collectionView()->setTakesTouches(!isCleaning_);
  selectionButton_->setTakesTouches(!isCleaning_);
  const auto size = mediaStorage_->selectedItemsSize();
  contentHeaderView_->setSizeString(size.value > 0 ? size.text : QString());
}

void ZVPhotoCleanerViewController::setShowLoadingIndicator(bool shows) {
  shows ? loadingTip_.show("加载中..") : loadingTip_.hide();
}

// ---- Cleaning.

void ZVPhotoCleanerViewController::cleanAction() {
  reportTouch(kCleanTouchEvent);
  isCleaning_ = isVerifying_ = true;
  updateControls();
  setShowLoadingIndicator(true);
  mediaStorage_->verifySelection(weakly([this](bool success, const QString& problem) {
    isVerifying_ = false;
    setShowLoadingIndicator(false);
    success ? deleteSelection() : didNotClean(problem);
  }));
}

void ZVPhotoCleanerViewController::deleteSelection() {
  mediaStorage_->deleteSelectedItemsWithFinish(weakly(
      [this, size = mediaStorage_->selectedItemsSize()](bool success, const QString& problem) {
        success ? didClean(size) : didNotClean(problem);
      }));
}

void ZVPhotoCleanerViewController::didNotClean(const QString& problem) {
  isCleaning_ = false;
  updateControls();
  if (!problem.isEmpty()) ZVMessageTip::error(problem);
}

void ZVPhotoCleanerViewController::didClean(const ZVPhotoCleanerStorage::SizeText& freed) {
  isCleaning_ = false;
  mediaStorage_->deselectAllItems();
  mediaStorage_->reloadData();
  if (ZVUtil::availableMemory() < kLeastMegabytesForGauge) return ZVMessageTip::success("清理完成");
  const auto page = std::make_shared<ZVPhotosCleaningViewController>(
      static_cast<int64_t>(freed.value), freed.unit);
  present(std::make_shared<ui::NavigationController>(page), true);
}
