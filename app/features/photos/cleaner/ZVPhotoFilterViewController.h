#pragma once

#include "app/features/photos/cleaner/StoredPhotosViewController.h"
#include "app/services/backup/cleaner/ZVPreFilterStorage.h"

class ZVPhotoCleanerToolBar;
class ZVPhotoPickerSectionBar;

/// The screenshots and low-quality photos that the backup leaves out, to be uploaded by hand or
/// deleted from the phone. The link "backupfilter". Main thread.
class ZVPhotoFilterViewController final : public StoredPhotosViewController {
 public:
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<ZVPhotoFilterViewController>();
  }
  std::optional<bool> hasDismissButton() const override { return true; }

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  ZVPhotoCleanerStorage& mediaStorage() const override { return *mediaStorage_; }
  void updateControls() override;
  ZVEmptyView::Ptr makeEmptyView() override;

  bool isRoot() const;
  void addBarItems();
  void beginUploadAction();
  void cleanAction();

  const std::shared_ptr<ZVPreFilterStorage> mediaStorage_ = std::make_shared<ZVPreFilterStorage>();
  std::shared_ptr<ZVPhotoPickerSectionBar> sectionBar_;
  std::shared_ptr<ZVPhotoCleanerToolBar> bottomBar_;
  std::shared_ptr<ui::Button> selectionButton_;
  bool isDeleting_ = false;
};
