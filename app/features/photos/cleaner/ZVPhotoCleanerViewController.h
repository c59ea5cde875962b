#pragma once

#include "app/features/photos/cleaner/StoredPhotosViewController.h"
#include "app/services/backup/cleaner/ZVLocalAssetStorage.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "platform/ui/pages/NavigationBar.h"

class ZVPhotoPickerHeaderView;
class ZVUploadCountButton;

/// Frees space on the phone: lists the pictures that the cloud holds, all selected at first, and
/// deletes the selection from the phone. The link "photocleaner". Main thread.
class ZVPhotoCleanerViewController final : public StoredPhotosViewController {
 public:
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<ZVPhotoCleanerViewController>();
  }

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;

 private:
  ZVPhotoCleanerStorage& mediaStorage() const override { return *mediaStorage_; }
  void mediaStorageDidUpdatePhotos(ZVPhotoCleanerStorage& storage) override;
  void updateControls() override;
  ZVEmptyView::Ptr makeEmptyView() override;
  void didScroll(ui::ScrollView& list) override;

  void addToolBar();
  void setShowLoadingIndicator(bool shows);
  void cleanAction();
  void deleteSelection();
  void didNotClean(const QString& problem);
  void didClean(const ZVPhotoCleanerStorage::SizeText& freed);

  const std::shared_ptr<ZVLocalAssetStorage> mediaStorage_ =
      std::make_shared<ZVLocalAssetStorage>();
  std::shared_ptr<ZVPhotoPickerHeaderView> contentHeaderView_;
  ui::ViewPtr toolBar_;
  std::shared_ptr<ui::Button> selectionButton_;
  std::shared_ptr<ZVUploadCountButton> cleaningButton_;
  /// While the bar is blue.
  std::optional<ui::BarLook> previousBarLook_;
  LoadingTip loadingTip_;
  bool selectAllInit_ = true;
  bool isCleaning_ = false;
  bool isVerifying_ = false;
};
