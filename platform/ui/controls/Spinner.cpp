#include "platform/ui/controls/Spinner.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/Theme.h"

namespace ui {

Spinner::Spinner(const QColor& color, double size)
    : color_(color.isValid() ? color : Theme::hintText), size_(size) {
  setFrame(QRectF(0, 0, size, size));
  setTakesTouches(false);
  setHidden(true);
}

void Spinner::start() {
  turning_ = true;
  setHidden(false);
  refresh();
}

void Spinner::stop() {
  turning_ = false;
  setHidden(true);
  refresh();
}

void Spinner::didMoveToWindow() {
  refresh();
}

void Spinner::refresh() {
  clock_.reset();
  if (!turning_ || !window()) return;
  const auto turn = [this](double) {
    setNeedsDisplay();
    return true;
  };
  clock_ = FrameClock::shared().start(weakly(turn), true);
}

QSizeF Spinner::sizeThatFits(QSizeF) const {
  return image_ ? image_.size() : QSizeF(size_, size_);
}

void Spinner::paint(QPainter& painter, const QRectF& rect) {
  const double turn = turning_ ? std::fmod(FrameClock::shared().now(), 1.0) : 0;
  painter.save();
  painter.translate(rect.center());
  if (image_) {
    painter.rotate(360 * turn);
    image_.draw(painter,
                QRectF(-rect.width() / 2, -rect.height() / 2, rect.width(), rect.height()));
    painter.restore();
    return;
  }
  const double radius = std::min(rect.width(), rect.height()) / 2;
  const int lit = static_cast<int>(turn * 12);
  for (int spoke = 0; spoke < 12; ++spoke) {
    QColor color = color_;
    const int age = (lit - spoke + 12) % 12;
    color.setAlphaF(color.alphaF() * static_cast<float>(1 - 0.07 * age));
    painter.setPen(QPen(color, radius * 0.18, Qt::SolidLine, Qt::RoundCap));
    painter.save();
    painter.rotate(spoke * 30);
    painter.drawLine(QPointF(0, -radius * 0.5), QPointF(0, -radius * 0.9));
    painter.restore();
  }
  painter.restore();
}

}  // namespace ui
