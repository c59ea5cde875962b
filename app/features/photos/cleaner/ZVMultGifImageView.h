#pragma once

#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/view/ImageView.h"

class ZVMultGifImageView;

class ZVMultGifImageViewDelegate {
 public:
  virtual ~ZVMultGifImageViewDelegate() = default;
  virtual void multGifImageViewDidFinishPlaying(ZVMultGifImageView&) {}
};

/// Plays moving pictures one after the other, from the moment it is on screen, and stays on the
/// last. Main thread.
class ZVMultGifImageView final : public ui::ImageView {
 public:
  struct Clip {
    ui::Image image;
    ui::KeyAnimation pass;
    /// 0 is without end.
    int loopCount = 1;
  };

  /// At least one.
  explicit ZVMultGifImageView(std::vector<Clip> clips);

  void setDelegate(ui::Weak<ZVMultGifImageViewDelegate> delegate) { delegate_ = delegate; }
  /// Each clip ends with its current pass, whatever its loop count.
  void setNonRepetitive(bool nonRepetitive) { nonRepetitive_ = nonRepetitive; }
  size_t currentImageIndex() const { return index_; }

  void didMoveToWindow() override;

 private:
  void playPass();
  void passEnded();

  const std::vector<Clip> clips_;
  ui::Weak<ZVMultGifImageViewDelegate> delegate_;
  size_t index_ = 0;
  int passes_ = 0;
  bool nonRepetitive_ = false;
  bool isOver_ = false;
};
