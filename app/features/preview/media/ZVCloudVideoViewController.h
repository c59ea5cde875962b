#pragma once

#include "app/features/preview/media/MediaFileViewController.h"

/// The page of a cloud video. Remembers where the user has stopped watching. Main thread.
class ZVCloudVideoViewController final : public MediaFileViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

  ZVCloudVideoViewController() : MediaFileViewController(platform::Player::Kind::video) {}

 private:
  void decorate(const std::shared_ptr<PlayerView>& player) override;
  /// Tells the service once that the video has been played. One that was only swiped to has not.
  std::function<void(bool isPlaying)> playingObserver() const override;
  double storedPosition() const override;
  std::function<void(double position)> positionStore() const override;
};
