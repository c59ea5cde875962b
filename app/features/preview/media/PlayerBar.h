#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Label.h"

/// Play or pause, the position, a track to seek on, and the duration. Times are seconds. Main
/// thread.
class PlayerBar final : public ui::View {
 public:
  static constexpr double kHeight = 44;

  /// `seek` is called when a finger leaves the track.
  PlayerBar(std::function<void()> toggle, std::function<void(double position)> seek);

  /// While a finger is on the track, the position is the finger's.
  void show(bool isPlaying, double position, double duration);
  void layout() override;

 private:
  class Track;

  void showPosition();

  const std::shared_ptr<ui::Button> button_;
  const std::shared_ptr<ui::Label> positionLabel_;
  const std::shared_ptr<Track> track_;
  const std::shared_ptr<ui::Label> durationLabel_;
  double duration_ = 0;
};
