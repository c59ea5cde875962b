#pragma once

#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/pager/UWZoomView.h"
#include "app/shared/pager/ZVPreviewBaseViewController.h"

/// The preview page of a photo of the phone, or of a video's first frame. Main thread.
class ZVPreviewAssetImageViewController final : public ZVPreviewBaseViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

  ZVPreviewAssetImageViewController() { setZvTransitionAnimationStyle(kTransitionPicture); }

  void setPreviewItem(const ListItem& item) override;
  std::shared_ptr<ui::ImageView> transitionImageView() override {
    return contentView_->zoomImageView();
  }
  void willShowInContainerViewController(ZVContainerViewController& container,
                                         ui::TapGesture& tap) override;

  void viewDidLoad() override;

 private:
  void showTitle(const ZVAssetInfo& asset);
  void requestScreenImage(const ZVAssetInfoPtr& asset);

  const std::shared_ptr<UWZoomView> contentView_ = std::make_shared<UWZoomView>();
  ZVAssetInfo::ImageRequest request_;
};
