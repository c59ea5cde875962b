#pragma once

#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "app/features/preview/media/PlayerView.h"

/// The base of the video page and the audio page: plays the file's local copy, or streams it. The
/// file that the user tapped starts by itself, unless that would cost cellular data; one that is
/// swiped to waits for its button. Main thread.
class MediaFileViewController : public ZVPreviewBaseFileViewController {
 public:
  void willDisplay() override;
  void viewWillDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;
  void setFullScreen(bool fullScreen) override;

 protected:
  explicit MediaFileViewController(platform::Player::Kind kind) : kind_(kind) {}

  /// Gives the new view its poster.
  virtual void decorate(const std::shared_ptr<PlayerView>& player) = 0;
  virtual std::function<void(bool isPlaying)> playingObserver() const { return {}; }
  /// Seconds at which the file was left, to go on from there.
  virtual double storedPosition() const { return 0; }
  virtual std::function<void(double position)> positionStore() const { return {}; }

  void reloadContentView() override;
  void clean() override;
  void fileWillDeleteAction() override { pause(); }
  void containerDownloadAction() override;

 private:
  void pause();

  const platform::Player::Kind kind_;
  std::shared_ptr<PlayerView> playerView_;
};
