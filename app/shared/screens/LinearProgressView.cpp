#include "app/shared/screens/LinearProgressView.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"

void LinearProgressView::paint(QPainter& painter, const QRectF& rect) {
  bgImage_.draw(painter, rect);
  const double done = progress();
  if (done >= 0.01) {
    double width = std::floor(rect.width() * done);
    if (minimumWidth_) width = std::max(width, pgressImage_.size().width());
    pgressImage_.draw(painter, QRectF(rect.topLeft(), QSizeF(width, rect.height())));
  }
  if (!showCenterText_) return;
  painter.setFont(ui::systemFont(12));
  painter.setPen(ui::rgb(0x19202D, 0.5));
  painter.drawText(rect, Qt::AlignCenter, QString::number(done * 100, 'f', 1) + '%');
}
