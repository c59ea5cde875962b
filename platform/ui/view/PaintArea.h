#pragma once

#include <QPainter>
#include <functional>

namespace ui {

class View;

/// Where a tree of views is being painted. The painter's matrix stands at the origin of the last
/// turned or scaled view; plain views below it only add to the offset.
struct PaintArea {
  QPainter& painter;
  QPointF offset;
  QRectF clip;            // what can be seen, in the painter's coordinates
  double scale = 1;       // device pixels in a point
  QTransform toWindow;    // from the painter's coordinates
  bool remembers = true;  // false for pictures, which leave no trace on the views

  /// Whether nothing behind the view shows in that area of its parent, for certain. Screens nest
  /// many plain views, and filling those that are painted over would cost most of a frame.
  static bool hides(const View& view, const QRectF& area);
  static bool isHiddenByChild(const View& view, const QRectF& area);

  /// Runs the block in a picture of its own, which then is painted with this opacity. The mask
  /// keeps only what lies inside the rounded rectangle.
  void inLayer(const QRectF& rect, double opacity, double radius,
               const std::function<void(PaintArea&)>& block);
};

}  // namespace ui
