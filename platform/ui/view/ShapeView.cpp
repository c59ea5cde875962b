#include "platform/ui/view/ShapeView.h"

namespace ui {

void ShapeView::setStroke(const QColor& color, double width) {
  stroke_ = color;
  width_ = width;
  setNeedsDisplay();
}
void ShapeView::paint(QPainter& painter, const QRectF&) {
  painter.setRenderHint(QPainter::Antialiasing);
  if (!stroke_.isValid() || width_ <= 0) return;
  const QPen pen(stroke_, width_, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
  painter.strokePath(path_, pen);
}

}  // namespace ui
