#include "app/features/preview/media/UWProgressView.h"

#include "base/Process.h"
#include "platform/ui/view/Drawing.h"

namespace {

constexpr double kSide = 40;
constexpr double kLineWidth = 2.5;
constexpr int kArcSixteenths = 290 * 16;

struct RingAppearance {
  QColor lineColor = Qt::gray;
};

}  // namespace

void UWProgressView::setLineColor(const QColor& color) {
  base::shared<RingAppearance>()->lineColor = color;
}

UWProgressView::UWProgressView() : Spinner({}, kSide) {
  const QPen pen(base::shared<RingAppearance>()->lineColor, kLineWidth, Qt::SolidLine,
                 Qt::RoundCap);
  setImage(ui::drawImage({kSide, kSide}, 2, false, [&](QPainter& painter, const QRectF& rect) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(pen);
    painter.drawArc(rect.adjusted(kLineWidth, kLineWidth, -kLineWidth, -kLineWidth), 0,
                    kArcSixteenths);
  }));
  setTakesTouches(false);
  sizeToFit();
}
