#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "platform/ui/pages/ViewController.h"

class PlayerView;

/// Streams a video that somebody shares by a link. Main thread.
class ZVPreviewCloudVideoPreloadViewController final : public ui::ViewController,
                                                       public ZVSchemeHandlerDelegate {
 public:
  static QStringList requiredParams() {
    return {"share_key", "file_id", "file_name", "file_size", "pdir_key"};
  }
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap& params);

  explicit ZVPreviewCloudVideoPreloadViewController(QVariantMap outlinkInfo);

  ZVTransitionType transitionType() const override { return ZVTransitionType::modal; }
  std::optional<bool> hasDismissButton() const override { return true; }

  void viewDidLoad() override;
  void viewWillDisappear(bool animated) override;

 private:
  void showUnreadable();

  const QVariantMap outlinkInfo_;
  std::shared_ptr<PlayerView> playerView_;
};
