#include "app/shared/views/guide/GuideGradientView.h"

#include "platform/ui/view/Drawing.h"

void GuideGradientView::paint(QPainter& painter, const QRectF& rect) {
  ui::drawRadialGradient(painter, rect, centerPoint, radius, startColor, endColor);
}

void GuideGradientView::touchesEnded(const ui::Touch&) {
  if (const auto target = delegate.lock()) target->guideGradientViewDidClicked(*this);
}
