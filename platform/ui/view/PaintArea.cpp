#include "platform/ui/view/PaintArea.h"

#include <algorithm>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/View.h"

namespace ui {

void PaintArea::inLayer(const QRectF& rect, double opacity, double radius,
                        const std::function<void(PaintArea&)>& block) {
  const QTransform matrix = painter.worldTransform();
  const QRect device = matrix.mapRect(rect & clip).toAlignedRect();
  if (device.isEmpty()) return;
  QImage layer(device.size(), QImage::Format_ARGB32_Premultiplied);
  layer.fill(Qt::transparent);
  QPainter inner(&layer);
  const QTransform shifted = matrix * QTransform::fromTranslate(-device.x(), -device.y());
  inner.setWorldTransform(shifted);
  inner.setRenderHints(painter.renderHints());
  PaintArea area{inner, offset, rect & clip, scale, toWindow, remembers};
  block(area);
  if (radius > 0) {
    QImage mask(device.size(), QImage::Format_ARGB32_Premultiplied);
    mask.fill(Qt::transparent);
    QPainter shape(&mask);
    shape.setWorldTransform(shifted);
    fillRounded(shape, rect, radius, Qt::black);
    shape.end();
    inner.resetTransform();
    inner.setClipping(false);
    inner.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    inner.drawImage(0, 0, mask);
  }
  inner.end();
  const double before = painter.opacity();
  painter.setWorldMatrixEnabled(false);
  painter.setOpacity(before * opacity);
  painter.drawImage(device.topLeft(), layer);
  painter.setOpacity(before);
  painter.setWorldMatrixEnabled(true);
}

bool PaintArea::hides(const View& view, const QRectF& area) {
  const bool isPlain = !view.transform_ && !view.motion_ && !view.keyAnimations_;
  if (view.hidden_ || view.alpha_ < 1 || view.radius_ > 0 || !isPlain) return false;
  const QRectF place = view.frame();
  if (!place.contains(area)) return false;
  return (view.background_.isValid() && view.background_.alpha() == 255) ||
         isHiddenByChild(view, area.translated(view.bounds_.topLeft() - place.topLeft()));
}

bool PaintArea::isHiddenByChild(const View& view, const QRectF& area) {
  return std::ranges::any_of(view.children_,
                             [&](const ViewPtr& child) { return hides(*child, area); });
}

}  // namespace ui
