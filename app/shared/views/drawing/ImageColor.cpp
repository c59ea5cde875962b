#include "app/shared/views/drawing/ImageColor.h"

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

template <class Paint>
Image draw(QSizeF size, const Paint& paint) {
  return ui::drawImage(size, ui::Screen::main().scale(), false, paint);
}

}  // namespace

Image imageWithSize(QSizeF size, const QColor& color, const QMarginsF& padding) {
  return draw(size, [&](QPainter& painter, const QRectF& rect) {
    painter.fillRect(rect.marginsRemoved(padding), color);
  });
}

Image imageWithSizeTopBorderColor(QSizeF size, const QColor& color, const QColor& border) {
  return draw(size, [&](QPainter& painter, const QRectF& rect) {
    painter.fillRect(rect, color);
    ui::drawHairline(painter, rect.topLeft(), rect.topRight(), border);
  });
}

Image imageWithSizeBottomBorderColor(QSizeF size, const QColor& color, const QColor& border) {
  return draw(size, [&](QPainter& painter, const QRectF& rect) {
    painter.fillRect(rect, color);
    const QPointF up(0, ui::Screen::main().pixel());
    ui::drawHairline(painter, rect.bottomLeft() - up, rect.bottomRight() - up, border);
  });
}

Image imageWithMask(const QString& name, const QColor& color) {
  return changeColor(Image::named(name), color);
}

Image imageByApplyingAlpha(const Image& image, double alpha) {
  return draw(image.size(), [&](QPainter& painter, const QRectF& rect) {
    painter.setOpacity(alpha);
    image.draw(painter, rect);
  });
}
