#pragma once

#include "app/features/preview/GifPlayer.h"
#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "app/shared/pager/CloudPictureView.h"

/// The viewer of cloud pictures. It zooms open from a list, and a pull closes it. Main thread.
class ZVPreviewImageViewController final : public ZVPreviewBaseFileViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

  ZVPreviewImageViewController() { setZvTransitionAnimationStyle(kTransitionPicture); }

  void viewDidLoad() override;
  std::shared_ptr<ui::ImageView> transitionImageView() override {
    return contentView_->zoomImageView();
  }
  void willShowInContainerViewController(ZVContainerViewController& container,
                                         ui::TapGesture& tap) override;

 private:
  bool shouldAutoDownload() const override;
  bool isPreviewNeedNotifyServer() const override { return true; }
  void reloadContentView() override;
  void showFailure();
  void clean() override;
  bool lacksNetwork() const override { return !contentView_->showsLargePicture(); }
  /// Saves to the photo album, while the picture stays in view.
  void containerDownloadAction() override;

  const std::shared_ptr<CloudPictureView> contentView_ = std::make_shared<CloudPictureView>();
  std::shared_ptr<GifPlayer> gifPlayer_;
};
