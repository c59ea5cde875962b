#include "platform/ui/controls/ProgressView.h"

#include <algorithm>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Theme.h"

namespace ui {

void ProgressView::setProgress(double progress, bool animated) {
  progress = std::clamp(progress, 0.0, 1.0);
  if (progress == progress_) return;
  from_ = shownProgress();
  progress_ = progress;
  setNeedsDisplay();
  start_ = -1;
  clock_.reset();
  if (!animated || !window()) return;
  start_ = FrameClock::shared().now();
  clock_ = FrameClock::shared().start(weakly([this](double now) {
    setNeedsDisplay();
    return now - start_ < 0.25;
  }));
}

double ProgressView::shownProgress() const {
  if (start_ < 0) return progress_;
  const double share = (FrameClock::shared().now() - start_) / 0.25;
  return from_ + (progress_ - from_) * kEaseInOut.at(share, 0.25);
}

void ProgressView::setColors(const QColor& done, const QColor& left) {
  done_ = done;
  left_ = left;
  setNeedsDisplay();
}

void ProgressView::paint(QPainter& painter, const QRectF& rect) {
  const double radius = rect.height() / 2;
  fillRounded(painter, rect, radius, left_.isValid() ? left_ : Theme::pressed);
  QRectF done = rect;
  done.setWidth(rect.width() * shownProgress());
  if (done.width() > 0) fillRounded(painter, done, radius, done_.isValid() ? done_ : tintColor());
}

}  // namespace ui
