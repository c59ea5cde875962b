#include <QPainterPath>
#include <algorithm>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/PaintArea.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/View.h"
#include "platform/ui/view/Window.h"

namespace ui {
namespace {

void paintTiles(QPainter& painter, const Image& tile, const QRectF& rect) {
  const QSizeF size = tile.size();
  for (double y = rect.top(); y < rect.bottom(); y += size.height()) {
    for (double x = rect.left(); x < rect.right(); x += size.width()) {
      tile.draw(painter, QRectF(QPointF(x, y), size));
    }
  }
}

/// Inside the edges.
void paintBorder(QPainter& painter, const QRectF& rect, const QPen& pen, double radius) {
  const double half = pen.widthF() / 2;
  const QRectF line = rect.adjusted(half, half, -half, -half);
  const double lineRadius = std::max(std::min(radius, rect.width() / 2) - half, 0.0);
  painter.setPen(pen);
  painter.setBrush(Qt::NoBrush);
  painter.setRenderHint(QPainter::Antialiasing, radius > 0);
  painter.drawRoundedRect(line, lineRadius, lineRadius);
  painter.setRenderHint(QPainter::Antialiasing);
}

}  // namespace

void View::paint(QPainter&, const QRectF&) {
  paintsItself_ = false;  // never asked again
}

/// Registers that the view must be painted anew: where it was, and where it will be.
void View::dirty() {
  if (!window_ || dirty_) return;
  dirty_ = true;
  Screen& screen = Screen::main();
  screen.changed_.push_back(std::static_pointer_cast<View>(weak_from_this().lock()));
  screen.addDirty(paintedExtent());
  screen.requestFrame();
}

/// Where it and what sticks out of it was last seen.
QRectF View::paintedExtent() const {
  QRectF extent = painted_;
  if (clips_) return extent;
  for (const auto& child : children_) extent |= child->paintedExtent();
  return extent;
}

void View::setNeedsDisplay() {
  dirty();
}

/// What the view and all that sticks out of it covers, in its parent's coordinates.
QRectF View::extent() const {
  if (hidden_) return {};
  const Seen now = seen();
  QRectF local = now.bounds;
  if (!clips_) {
    for (const auto& child : children_) local |= child->extent();
  }
  QTransform matrix = QTransform::fromTranslate(now.position.x(), now.position.y());
  if (now.transform) matrix = *now.transform * matrix;
  matrix.translate(-now.bounds.center().x(), -now.bounds.center().y());
  return matrix.mapRect(local);
}

void View::paintTree(PaintArea& area) const {
  if (hidden_) return;
  const Seen now = seen();
  if (now.alpha < 0.004) return;
  const QPointF corner(now.bounds.width() / 2, now.bounds.height() / 2);

  if (now.transform) {
    const QPointF at = area.offset + now.position;
    if (!now.transform->isInvertible()) return;
    area.painter.save();
    area.painter.translate(at);
    area.painter.setWorldTransform(*now.transform, true);
    const QTransform step = *now.transform * QTransform::fromTranslate(at.x(), at.y());
    PaintArea turned{
        area.painter,         -corner,       step.inverted().mapRect(area.clip), area.scale,
        step * area.toWindow, area.remembers};
    paintLook(turned, now, QRectF(-corner, now.bounds.size()));
    area.painter.restore();
    return;
  }
  const QPointF topLeft = area.offset + now.position - corner;
  const QPointF before = std::exchange(area.offset, topLeft);
  paintLook(area, now, QRectF(topLeft, now.bounds.size()));
  area.offset = before;
}

void View::paintLook(PaintArea& area, const Seen& now, const QRectF& rect) const {
  if (area.remembers) painted_ = area.toWindow.mapRect(rect);
  const bool visible = rect.intersects(area.clip);
  if (!visible && (clips_ || children_.empty())) return;

  const bool rounded = clips_ && radius_ > 0 && !cornersAreFree(now);
  if (now.alpha < 0.996 || rounded) {
    const bool simple = children_.empty() && !rounded && borderWidth_ == 0;
    if (!simple) {
      // No larger than needed: a layer of the whole screen takes milliseconds in each frame.
      QRectF all = rect;
      if (!clips_) {
        const QPointF origin = rect.topLeft() - now.bounds.topLeft();
        for (const auto& child : children_) all |= child->extent().translated(origin);
      }
      area.inLayer(all, now.alpha, rounded ? radius_ : 0, [&](PaintArea& layer) {
        Seen opaque = now;
        opaque.alpha = 1;
        paintChildren(layer, opaque, rect);
      });
      return;
    }
    const double before = area.painter.opacity();
    area.painter.setOpacity(before * now.alpha);
    paintChildren(area, now, rect);
    area.painter.setOpacity(before);
    return;
  }
  paintChildren(area, now, rect);
}

void View::paintChildren(PaintArea& area, const Seen& now, const QRectF& rect) const {
  QPainter& painter = area.painter;
  if (now.background.alpha() > 0 && now.background.isValid() &&
      !PaintArea::isHiddenByChild(*this, now.bounds)) {
    if (radius_ > 0) {
      fillRounded(painter, rect, std::min({radius_, rect.width() / 2, rect.height() / 2}),
                  now.background);
    } else {
      painter.fillRect(rect, now.background);
    }
  }
  if (pattern_) paintTiles(painter, *pattern_, rect);
  const QPointF origin = rect.topLeft() - now.bounds.topLeft();
  if (paintsItself_) {
    painter.translate(origin);
    const_cast<View*>(this)->paint(painter, now.bounds);
    painter.translate(-origin);
  }
  if (!children_.empty()) {
    const QPointF offsetBefore = std::exchange(area.offset, origin);
    if (clips_) {
      const QRectF clipBefore = std::exchange(area.clip, area.clip & rect);
      painter.save();
      painter.setClipRect(rect, Qt::IntersectClip);
      for (const auto& child : children_) child->paintTree(area);
      painter.restore();
      area.clip = clipBefore;
    } else {
      for (const auto& child : children_) child->paintTree(area);
    }
    area.offset = offsetBefore;
  }
  if (borderWidth_ > 0) paintBorder(painter, rect, QPen(borderColor_, borderWidth_), radius_);
}

/// Whether nothing reaches into the rounded corners, so that no mask is needed.
bool View::cornersAreFree(const Seen& now) const {
  if ((paintsItself_ && !roundsItself()) || pattern_) return false;
  const double room = radius_ * 0.3;  // where the arc leaves the diagonal
  const QRectF inside = now.bounds.adjusted(room, room, -room, -room);
  return std::all_of(children_.begin(), children_.end(), [&](const ViewPtr& child) {
    return child->hidden_ || inside.contains(child->seenFrame());
  });
}

Image View::picture(double scale) const {
  const double dots = scale > 0 ? scale : Screen::main().scale();
  const QSizeF size = bounds_.size();
  const Seen now = seen();
  return drawImage(size, dots, false, [&](QPainter& painter, const QRectF& rect) {
    PaintArea area{painter, QPointF(), rect, dots, QTransform(), false};
    Seen plain = now;
    plain.alpha = 1;
    plain.transform.reset();
    paintLook(area, plain, rect);
  });
}

}  // namespace ui
