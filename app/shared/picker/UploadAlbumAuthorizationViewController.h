#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// Lies over a list of the phone's photos until the app may read them. Main thread.
class UploadAlbumAuthorizationViewController final : public ui::ViewController {
 public:
  /// As a child that covers the whole page.
  static ui::PagePtr showOver(ui::ViewController& page);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  std::shared_ptr<ui::ImageView> warningIconImageView_;
  std::shared_ptr<ui::Label> titleLabel_;
  std::shared_ptr<ui::Label> subtitleLabel_;
  std::shared_ptr<ui::ImageView> guideImageView_;
  platform::Observer observer_{this};
};
