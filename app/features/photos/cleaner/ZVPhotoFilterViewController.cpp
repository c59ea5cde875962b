#include "app/features/photos/cleaner/ZVPhotoFilterViewController.h"

#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/features/photos/cleaner/ZVPhotoCleanerToolBar.h"
#include "app/features/photos/cleaner/ZVPhotoPickerSectionBar.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/pages/NavigationController.h"

using cleaner::kToolBarHeight;

void ZVPhotoFilterViewController::viewDidLoad() {
  StoredPhotosViewController::viewDidLoad();
  if (title().isEmpty()) setTitle("照片过滤");
  collectionView()->addToInset({0, ZVPhotoPickerSectionBar::kHeight, 0, 0});
  sectionBar_ = view()->add(std::make_shared<ZVPhotoPickerSectionBar>(
      weakly([this](size_t index) { mediaStorage_->setContainerIndex(index); })));
  bottomBar_ = view()->add(std::make_shared<ZVPhotoCleanerToolBar>());
  bottomBar_->uploadButton->onTap(weakly([this](ui::Control&) { beginUploadAction(); }));
  bottomBar_->deleteButton->onTap(weakly([this](ui::Control&) { cleanAction(); }));
  addBarItems();
  mediaStorage_->reloadData();
}

bool ZVPhotoFilterViewController::isRoot() const {
  return navigationController() && navigationController()->pages().size() == 1;
}

void ZVPhotoFilterViewController::addBarItems() {
  selectionButton_ = cleaner::makeSelectionButton(isRoot() ? Qt::AlignLeft : Qt::AlignRight);
  selectionButton_->onTap(weakly([this](ui::Control&) { selectAction(); }));
  const auto selectionItem = ui::BarItem::custom(selectionButton_);
  if (!isRoot()) return navigationItem()->setRightItem(selectionItem);
  navigationItem()->setLeftItem(selectionItem);
  navigationItem()->setRightItem(
      ui::BarItem::text("关闭", weakly([this](ui::BarItem&) { dismiss(true); })));
}

void ZVPhotoFilterViewController::viewDidLayoutSubviews() {
  StoredPhotosViewController::viewDidLayoutSubviews();
  const double width = view()->width();
  sectionBar_->setFrame({0, topGuideLength(), width, ZVPhotoPickerSectionBar::kHeight});
  // Not by its frame, which its slide moves.
  bottomBar_->setBounds({0, 0, width, kToolBarHeight});
  bottomBar_->setCenter({width / 2, view()->height() - kToolBarHeight / 2});
}

ZVEmptyView::Ptr ZVPhotoFilterViewController::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_photo"), "没有被过滤的照片",
                                         {});
}

void ZVPhotoFilterViewController::updateControls() {
  const size_t count = mediaStorage_->selectedPhotos().size();
  if (emptyView()) emptyView()->setHidden(mediaStorage_->numberOfPhotos() > 0);
  sectionBar_->reloadData(*mediaStorage_);
  cleaner::showSelection(*selectionButton_, *mediaStorage_);
  cleaner::showCount(*bottomBar_->uploadButton, count);
  bottomBar_->deleteButton->setEnabled(count > 0 && !isDeleting_);
  if (bottomBar_->isShown() == (count > 0)) return;
  bottomBar_->setShow(count > 0);
  ui::animate(0.2, [&] {
    collectionView()->addToInset({0, 0, 0, count > 0 ? kToolBarHeight : -kToolBarHeight});
  });
}

void ZVPhotoFilterViewController::beginUploadAction() {
  mediaStorage_->manualBackupSelectedItems(weakly([this] {
    if (mediaStorage_->numberOfPhotos() > 0 || !navigationController() || isRoot()) return;
    navigationController()->pop(true);
  }));
}

void ZVPhotoFilterViewController::cleanAction() {
  isDeleting_ = true;
  updateControls();
  mediaStorage_->deleteSelectedItemsWithFinish(weakly([this](bool success, const QString& problem) {
    isDeleting_ = false;
    if (!problem.isEmpty()) ZVMessageTip::error(problem);
    if (!success) return updateControls();
    ZVMessageTip::success("删除成功");
    mediaStorage_->deselectAllItems();
    mediaStorage_->reloadData();
  }));
}
