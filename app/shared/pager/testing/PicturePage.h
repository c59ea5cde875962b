#pragma once

#include "app/shared/pager/CloudPictureView.h"
#include "app/shared/pager/ZVPreviewBaseViewController.h"

namespace app::testing {

/// The least viewer of cloud pictures: the picture under its name, without file actions.
class PicturePage final : public ZVPreviewBaseViewController {
 public:
  /// Containers made from now on show pictures with it, and all else with the base page.
  static void install();
  static bool canPreviewItem(const ListItem& item);

  PicturePage() { setZvTransitionAnimationStyle(kTransitionPicture); }

  void viewDidLoad() override;
  void setPreviewItem(const ListItem& item) override;
  std::shared_ptr<ui::ImageView> transitionImageView() override { return picture->zoomImageView(); }
  void willShowInContainerViewController(ZVContainerViewController& container,
                                         ui::TapGesture& tap) override;

  const std::shared_ptr<CloudPictureView> picture = std::make_shared<CloudPictureView>();
};

}  // namespace app::testing
