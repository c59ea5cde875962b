#pragma once

#include "app/features/preview/media/MediaFileViewController.h"

/// The page of a cloud video. Remembers where the user has stopped watching. Main thread.
class ZVCloudVideoViewController final : public MediaFileViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

  ZVCloudVideoViewController() : MediaFileViewController(platform::Player::Kind::video) {}

 private:
  void decorate(const std::shared_ptr<PlayerView>& player) override;
  double storedPosition() const override;
  std::function<void(double position)> positionStore() const override;
};
