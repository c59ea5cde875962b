#pragma once

#include "app/features/preview/media/MediaFileViewController.h"

/// The audio page has started, or stopped, to play for the user.
inline const QString kMusicDidStartNotification = QStringLiteral("kMusicDidStartNotification");
inline const QString kMusicDidStopNotification = QStringLiteral("kMusicDidStopNotification");

/// The page of a song. It plays on below other pages, until the user leaves it. Main thread.
class ZVPreviewAudioPlayerViewController final : public MediaFileViewController {
 public:
  static bool canPreviewItem(const ListItem& item);

  ZVPreviewAudioPlayerViewController() : MediaFileViewController(platform::Player::Kind::audio) {}

  bool isFullScreenModeEnabled() const override { return false; }

 private:
  bool isPreviewNeedNotifyServer() const override { return true; }
  void decorate(const std::shared_ptr<PlayerView>& player) override;
  std::function<void(bool isPlaying)> playingObserver() const override;
};
