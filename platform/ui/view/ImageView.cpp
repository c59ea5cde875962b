#include "platform/ui/view/ImageView.h"

#include <QPainterPath>
#include <algorithm>

#include "platform/ui/motion/FrameClock.h"
#include "platform/ui/view/Drawing.h"

namespace ui {

ImageView::ImageView() {
  setTakesTouches(false);
}

ImageView::ImageView(const Image& image) : ImageView() {
  image_ = image;
  setFrame(QRectF(QPointF(), image.size()));
}

void ImageView::setImage(const Image& image) {
  fade_.reset();
  fadeSeconds_ = 0;
  before_ = Image();
  if (image == image_) return;
  const bool otherSize = image.size() != image_.size();
  image_ = image;
  tinted_ = Image();
  setNeedsDisplay();
  if (otherSize) intrinsicSizeChanged();
}

void ImageView::setImage(const Image& image, double fadeSeconds) {
  const Image before = image_;
  setImage(image);
  if (fadeSeconds <= 0 || !window()) return;
  before_ = before;
  fadeSeconds_ = fadeSeconds;
  fadeStart_ = FrameClock::shared().now();
  fade_ = FrameClock::shared().start(weakly([this](double now) {
    setNeedsDisplay();
    if (now - fadeStart_ < fadeSeconds_) return true;
    before_ = Image();
    fadeSeconds_ = 0;
    return false;
  }));
}

QSizeF ImageView::intrinsicSize() const {
  return image_ ? image_.size() : QSizeF(-1, -1);
}

void ImageView::drawFitted(QPainter& painter, const QRectF& rect, const Image& image) const {
  if (!image || rect.isEmpty()) return;
  const QSizeF size = image.size();
  const bool rounded = cornerRadius() > 0 && clips();
  if (mode_ == ContentMode::stretch && !rounded) return image.draw(painter, rect);

  QRectF target = rect;
  if (mode_ == ContentMode::fit || mode_ == ContentMode::fill) {
    const auto how =
        mode_ == ContentMode::fit ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding;
    target.setSize(size.scaled(rect.size(), how));
  } else if (mode_ == ContentMode::center) {
    target.setSize(size);
  }
  target.moveCenter(rect.center());
  if (rounded) {
    QBrush brush(image.pixels());
    const double x = target.width() / image.pixels().width();
    const double y = target.height() / image.pixels().height();
    brush.setTransform(QTransform(x, 0, 0, y, target.x(), target.y()));
    return fillRounded(painter, rect & target,
                       std::min({cornerRadius(), rect.width() / 2, rect.height() / 2}), brush);
  }
  if (target == rect || !clips() || rect.contains(target)) return image.draw(painter, target);
  // Only the part inside is drawn, which is cheaper than clipping.
  const double x = image.pixels().width() / target.width();
  const double y = image.pixels().height() / target.height();
  const QRectF shown = target & rect;
  drawPixels(painter, shown, image.pixels(),
             QRectF((shown.x() - target.x()) * x, (shown.y() - target.y()) * y, shown.width() * x,
                    shown.height() * y));
}

void ImageView::paint(QPainter& painter, const QRectF& rect) {
  if (template_ && image_) {
    const QColor color = tintColor();
    if (!tinted_ || tintedWith_ != color) {
      tinted_ = image_.tinted(color);
      tintedWith_ = color;
    }
    return drawFitted(painter, rect, tinted_);
  }
  if (fadeSeconds_ <= 0) return drawFitted(painter, rect, image_);
  const double share =
      std::clamp((FrameClock::shared().now() - fadeStart_) / fadeSeconds_, 0.0, 1.0);
  const double opacity = painter.opacity();
  drawFitted(painter, rect, before_);
  painter.setOpacity(opacity * share);
  drawFitted(painter, rect, image_);
  painter.setOpacity(opacity);
}

}  // namespace ui
