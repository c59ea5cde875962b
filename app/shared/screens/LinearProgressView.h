#pragma once

#include "platform/ui/controls/ProgressView.h"
#include "platform/ui/view/Image.h"

/// A progress bar made of two pictures: the track, and over it the part that is done. Main thread.
class LinearProgressView final : public ui::ProgressView {
 public:
  void setBgImage(const ui::Image& image) { repaint(bgImage_, image); }
  void setPgressImage(const ui::Image& image) { repaint(pgressImage_, image); }
  /// As soon as something is done, at least the picture's own width shows.
  void setMinimumWidth(bool minimum) { repaint(minimumWidth_, minimum); }
  /// "42.5%" in the middle.
  void setShowCenterText(bool shows) { repaint(showCenterText_, shows); }

  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  ui::Image bgImage_;
  ui::Image pgressImage_;
  bool minimumWidth_ = true;
  bool showCenterText_ = false;
};
