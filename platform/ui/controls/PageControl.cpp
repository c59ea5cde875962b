#include "platform/ui/controls/PageControl.h"

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Theme.h"

namespace ui {

void PageControl::setPages(int count, int current) {
  count_ = count;
  current_ = current;
  setNeedsDisplay();
}

void PageControl::paint(QPainter& painter, const QRectF& rect) {
  if (count_ < 2) return;
  const double gap = 16;
  double x = rect.center().x() - gap * (count_ - 1) / 2;
  for (int i = 0; i < count_; ++i, x += gap) {
    const QColor color = i == current_ ? tintColor() : Theme::outline;
    fillRounded(painter, QRectF(x - 3.5, rect.center().y() - 3.5, 7, 7), 3.5, color);
  }
}

}  // namespace ui
