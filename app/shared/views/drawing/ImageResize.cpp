#include "app/shared/views/drawing/ImageResize.h"

#include <algorithm>

#include "platform/ui/view/Drawing.h"

using ui::Image;

namespace {

/// The margin that leaves one point of an odd length and two of an even one.
double cap(double length) {
  const int points = static_cast<int>(length);
  return std::max(points / 2 - (points % 2 == 0 ? 1 : 0), 0);
}

}  // namespace

Image autoResizableImage(const Image& image) {
  const double x = cap(image.size().width());
  const double y = cap(image.size().height());
  return image.withCapInsets({x, y, x, y});
}

Image autoResizableImageInSize(const Image& image, QSizeF size) {
  const double x = std::min(cap(image.size().width()), size.width() / 2);
  const double y = std::min(cap(image.size().height()), size.height() / 2);
  return image.withCapInsets({x, y, x, y});
}

Image stretchableImageByCenter(const Image& image) {
  // Only one point stretches, whatever the size: the far margins take the rest.
  const double left = cap(image.size().width());
  const double top = cap(image.size().height());
  return image.withCapInsets({left, top, std::max(image.size().width() - left - 1, 0.0),
                              std::max(image.size().height() - top - 1, 0.0)});
}

Image clipImage(const Image& image, const QRectF& rect) {
  const QRect inside = rect.toAlignedRect() & image.pixels().rect();
  return inside.isEmpty() ? Image() : Image(image.pixels().copy(inside));
}

Image changeToSize(const Image& image, QSizeF size) {
  return size == image.size() ? image : ui::resized(image, size);
}

Image addImage(const Image& image, const Image& other, const QRectF& rect) {
  return ui::drawImage(image.size(), image.scale(), false,
                       [&](QPainter& painter, const QRectF& whole) {
                         image.draw(painter, whole);
                         QRectF place = rect;
                         if (place.isNull()) {
                           place.setSize(other.size());
                           place.moveCenter(whole.center());
                         }
                         other.draw(painter, place);
                       });
}
