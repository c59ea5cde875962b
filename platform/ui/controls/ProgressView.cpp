#include "platform/ui/controls/ProgressView.h"

#include <algorithm>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Theme.h"

namespace ui {

void ProgressView::setProgress(double progress) {
  repaint(progress_, std::clamp(progress, 0.0, 1.0));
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
  done.setWidth(rect.width() * progress_);
  if (done.width() > 0) fillRounded(painter, done, radius, done_.isValid() ? done_ : tintColor());
}

}  // namespace ui
