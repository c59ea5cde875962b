#include "platform/ui/view/ShapeView.h"

#include <algorithm>

namespace ui {

void ShapeView::setStroke(const QColor& color, double width) {
  stroke_ = color;
  width_ = width;
  setNeedsDisplay();
}
void ShapeView::paint(QPainter& painter, const QRectF&) {
  painter.setRenderHint(QPainter::Antialiasing);
  if (fill_.isValid()) painter.fillPath(path_, fill_);
  if (!stroke_.isValid() || width_ <= 0 || end_ <= 0) return;
  QPen pen(stroke_, width_, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
  if (end_ < 1) {
    const double length = path_.length() / width_;  // dashes count in pen widths
    pen.setDashPattern({length * end_, length + 1});
    pen.setCapStyle(Qt::FlatCap);
  }
  painter.strokePath(path_, pen);
}

}  // namespace ui
