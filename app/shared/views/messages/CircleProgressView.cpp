#include "app/shared/views/messages/CircleProgressView.h"

#include "app/common/text/ShortTexts.h"
#include "platform/ui/view/Fonts.h"

CircleProgressView::CircleProgressView(const QRectF& frame)
    : View(frame), strokeWidth_(0.12 * std::min(frame.width(), frame.height())) {}

void CircleProgressView::setProgress(double progress) {
  if (std::isnan(progress)) progress = 0;
  const double limited = std::clamp(progress, 0.01, 1.0);
  if (limited == progress_) return;
  repaint(progress_, limited);
  percentLabel()->setText(fixedPoint(progress * 100, 0) + '%');
}

const std::shared_ptr<ui::Label>& CircleProgressView::percentLabel() {
  if (percentLabel_) return percentLabel_;
  percentLabel_ = add(std::make_shared<ui::Label>("", ui::systemFont(8), QColor(0, 164, 255)));
  percentLabel_->setBackgroundColor(Qt::white);
  percentLabel_->setCornerRadius(12);
  percentLabel_->setClips(true);
  percentLabel_->setAlignment(Qt::AlignHCenter);
  percentLabel_->setHidden(true);
  setNeedsLayout();
  return percentLabel_;
}

void CircleProgressView::layout() {
  if (percentLabel_) percentLabel_->setFrame(bounds().adjusted(2, 2, -2, -2));
}

void CircleProgressView::paint(QPainter& painter, const QRectF& rect) {
  constexpr int kTurn = 360 * 16;
  const double radius = std::min(rect.width(), rect.height()) / 2 - strokeWidth_;
  const QRectF circle(rect.center() - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setBrush(Qt::NoBrush);
  painter.setPen(QPen(trackColor_, strokeWidth_));
  painter.drawEllipse(circle);
  painter.setPen(QPen(strokeColor_, strokeWidth_, Qt::SolidLine, Qt::RoundCap));
  painter.drawArc(circle, kTurn / 4, -static_cast<int>(progress_ * kTurn));
}
