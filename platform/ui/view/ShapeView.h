#pragma once

#include <QPainterPath>

#include "platform/ui/view/View.h"

namespace ui {

/// Strokes a path.
class ShapeView : public View {
 public:
  void setPath(const QPainterPath& path) { repaint(path_, path); }
  void setStroke(const QColor& color, double width);

  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  QPainterPath path_;
  QColor stroke_;
  double width_ = 1;
};

}  // namespace ui
