// Views that tell how far something is: progress, spinner, page dots.
#include <algorithm>
#include <cmath>

#include "platform/ui/controls/PageControl.h"
#include "platform/ui/controls/ProgressView.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/Drawing.h"

namespace ui {

// --- Progress ---

void ProgressView::setProgress(double progress, bool animated) {
  progress = std::clamp(progress, 0.0, 1.0);
  if (progress == progress_) return;
  from_ = shownProgress();
  progress_ = progress;
  setNeedsDisplay();
  start_ = -1;
  clock_.reset();
  if (!animated || !window()) return;
  start_ = FrameClock::shared().now();
  clock_ = FrameClock::shared().start(weakly([this](double now) {
    setNeedsDisplay();
    return now - start_ < 0.25;
  }));
}

double ProgressView::shownProgress() const {
  if (start_ < 0) return progress_;
  const double share = (FrameClock::shared().now() - start_) / 0.25;
  return from_ + (progress_ - from_) * kEaseInOut.at(share, 0.25);
}

void ProgressView::setColors(const QColor& done, const QColor& left) {
  done_ = done;
  left_ = left;
  setNeedsDisplay();
}

void ProgressView::paint(QPainter& painter, const QRectF& rect) {
  const double radius = rect.height() / 2;
  fillRounded(painter, rect, radius, left_.isValid() ? left_ : rgb(0xDDE1E7));
  QRectF done = rect;
  done.setWidth(rect.width() * shownProgress());
  if (done.width() > 0) fillRounded(painter, done, radius, done_.isValid() ? done_ : tintColor());
}

// --- Spinner ---

Spinner::Spinner(const QColor& color, double size)
    : color_(color.isValid() ? color : rgb(0x8A919C)), size_(size) {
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

// --- Page dots ---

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
    const QColor color = i == current_ ? tintColor() : rgb(0xC8CDD5);
    fillRounded(painter, QRectF(x - 3.5, rect.center().y() - 3.5, 7, 7), 3.5, color);
  }
}

}  // namespace ui
