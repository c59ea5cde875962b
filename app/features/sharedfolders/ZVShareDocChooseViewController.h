#pragma once

#include "app/features/sharedfolders/ZVChooseZelvarFileViewController.h"
#include "app/shared/picker/ZVImagePickerViewController.h"

/// What a member adds to a shared folder is chosen here, on two tabs: the root of the own cloud,
/// and the photos of the phone. Present it in a navigation controller. Main thread.
class ZVShareDocChooseViewController final : public ZVChooseZelvarFileViewController,
                                             public ZVImagePickerProtocol {
 public:
  explicit ZVShareDocChooseViewController(ui::Weak<ZVShareDocChooseProtocol> shareDelegate);

  // Only the local tab opens a preview.
  std::shared_ptr<ui::ImageView> transitionSourceImageView() override;
  QRectF transitionDestinationImageViewFrame() override;

  void viewDidLoad() override;
  void viewWillLayoutSubviews() override;

 private:
  void showLocalTab(bool shows);

  ZVAssetInfoList localItems() override;
  ZVUploadQuality uploadQuality() const override;
  void clearSelectItems() override;
  void didSelectedWithAllSeletcedInfos(const ZVAssetInfoList&, ZVUploadQuality) override {
    refreshSelectItems();
  }
  void didComfirmUploadSelectedInfos(const ZVAssetInfoList&, ZVUploadQuality) override {
    shareItemAction();
  }

  /// Made when its tab is first chosen, because it asks for access to the photos.
  std::shared_ptr<ZVImagePickerViewController> imagePicker_;
};
