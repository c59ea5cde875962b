#include "app/shared/views/guide/ZVTabbarGuiderView.h"

#include <QPainterPath>

#include "app/shared/views/Colors.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"

namespace {

constexpr double kSpotRadius = 23;
constexpr double kTabBarHeight = 50;
constexpr double kMargin = 8;

}  // namespace

ZVTabbarGuiderView::ZVTabbarGuiderView(const QString& hint)
    : bubble_(add(std::make_shared<ui::ImageView>(ui::Image::named("bubble")))),
      hint_(bubble_->add(std::make_shared<ui::Label>(hint, ui::systemFont(15), Qt::white))) {
  setResizing(ui::kFills);
  hint_->setInsets({14, 8, 14, 8});
  hint_->sizeToFit();
  onTap(weakly([this](Control&) { hideSelf(); }));
}

void ZVTabbarGuiderView::setFocusX(double x) {
  repaint(focusX_, x);
  setNeedsLayout();
}

void ZVTabbarGuiderView::hideSelf() {
  ui::animate(
      kFadeSeconds, [&] { setAlpha(0); }, weakly([this](bool) { removeFromParent(); }));
}

QPointF ZVTabbarGuiderView::spotCenter() const {
  return {focusX_, height() - kTabBarHeight / 2};
}

QPointF ZVTabbarGuiderView::tipsOrigin(QSizeF size) const {
  const double x = std::min(focusX_ - size.width() / 2, width() - kMargin - size.width());
  return {std::max(x, kMargin), height() - kTabBarHeight - size.height()};
}

void ZVTabbarGuiderView::layout() {
  bubble_->setFrame({tipsOrigin(hint_->size()), hint_->size()});
}

void ZVTabbarGuiderView::paint(QPainter& painter, const QRectF& rect) {
  QPainterPath veil;
  veil.addRect(rect);
  veil.addEllipse(spotCenter(), kSpotRadius, kSpotRadius);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.fillPath(veil, colors::veil);
}
