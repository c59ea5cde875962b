#pragma once

#include "platform/ui/view/ImageView.h"

namespace ui {

/// Plays a GIF file, frame by frame by its own times.
class AnimatedImageView : public ImageView {
 public:
  /// The first frame is shown at once. 0 rounds are without end; −1 are as the file says.
  void setFile(const QByteArray& gif, int rounds = -1);
  void start();
  void stop();
  bool isPlaying() const { return playing_; }
  /// After the last round; not when it was stopped.
  void setEnded(std::function<void()> ended) { ended_ = std::move(ended); }

  void didMoveToWindow() override;

 private:
  struct Frame {
    Image image;
    double seconds;
  };
  void next();

  std::vector<Frame> frames_;
  std::function<void()> ended_;
  size_t frame_ = 0;
  int rounds_ = 0;
  int done_ = 0;
  int play_ = 0;  // counts starts, so that a late frame finds out that it is late
  bool playing_ = false;
};

}  // namespace ui
