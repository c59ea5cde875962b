#pragma once

#include <QPainterPath>

#include "platform/ui/view/View.h"

namespace ui {

/// Strokes and fills a path. The stroke may end part of the way, as a ring of progress does.
class ShapeView : public View {
 public:
  void setPath(const QPainterPath& path) { repaint(path_, path); }
  void setStroke(const QColor& color, double width);
  void setFill(const QColor& color) { repaint(fill_, color); }
  void setStrokeEnd(double share) { repaint(end_, share); }

  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  QPainterPath path_;
  QColor stroke_;
  QColor fill_;
  double width_ = 1;
  double end_ = 1;
};

}  // namespace ui
