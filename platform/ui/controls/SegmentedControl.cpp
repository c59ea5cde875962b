#include "platform/ui/controls/SegmentedControl.h"

#include <QPainterPath>
#include <algorithm>

#include "platform/ui/Calls.h"
#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"

namespace ui {
namespace {

constexpr double kFingerHeight = 44;

}  // namespace

SegmentedControl::SegmentedControl(const QStringList& titles) : titles_(titles) {}

void SegmentedControl::setSelectedIndex(int index) {
  selected_ = index >= 0 && index < titles_.size() ? index : -1;
  setNeedsDisplay();
}

void SegmentedControl::setRestingColors(const QColor& title, const QColor& line) {
  repaint(titleColor_, title);
  repaint(lineColor_, line);
}

QRectF SegmentedControl::segmentFrame(int index) const {
  const double each = width() / static_cast<double>(titles_.size());
  return {index * each, 0, each, height()};
}

QSizeF SegmentedControl::intrinsicSize() const {
  double widest = 0;
  for (const QString& title : titles_) {
    widest = std::max(widest, measure(title, systemFont(13)).width());
  }
  return {(widest + 24) * static_cast<double>(titles_.size()), 29};
}

bool SegmentedControl::contains(QPointF point) const {
  const double margin = std::max((kFingerHeight - height()) / 2, 0.0);
  return bounds().adjusted(0, -margin, 0, margin).contains(point);
}

void SegmentedControl::paint(QPainter& painter, const QRectF& rect) {
  if (titles_.isEmpty()) return;
  const QColor tint = tintColor();
  const QPen pen(lineColor_.isValid() ? lineColor_ : tint, 1);
  const QColor resting = titleColor_.isValid() ? titleColor_ : tint;
  const QRectF line = rect.adjusted(0.5, 0.5, -0.5, -0.5);
  const double width = rect.width() / static_cast<double>(titles_.size());
  painter.setRenderHint(QPainter::Antialiasing);
  painter.save();
  QPainterPath shape;
  shape.addRoundedRect(line, 4, 4);
  painter.setClipPath(shape, Qt::IntersectClip);
  if (selected_ >= 0) painter.fillRect(QRectF(selected_ * width, 0, width, rect.height()), tint);
  painter.setPen(pen);
  for (int i = 1; i < titles_.size(); ++i) {
    painter.drawLine(QPointF(i * width, 0), QPointF(i * width, rect.height()));
  }
  painter.restore();
  painter.setPen(pen);
  painter.setBrush(Qt::NoBrush);
  painter.drawRoundedRect(line, 4, 4);
  painter.setFont(systemFont(13));
  const QColor onTint = tint == Qt::white ? backgroundColor() : Qt::white;
  for (int i = 0; i < titles_.size(); ++i) {
    painter.setPen(i == selected_ ? onTint : resting);
    painter.drawText(QRectF(i * width, 0, width, rect.height()), Qt::AlignCenter, titles_[i]);
  }
}

void SegmentedControl::endTracking(const Touch& touch) {
  if (titles_.isEmpty() || !contains(touch.in(this))) return;
  const int count = static_cast<int>(titles_.size());
  const int index =
      std::clamp(static_cast<int>(touch.in(this).x() / (width() / count)), 0, count - 1);
  if (index == selected_) return;
  setSelectedIndex(index);
  Calls::current().send(*this, ControlEvent::valueChanged);
}

}  // namespace ui
