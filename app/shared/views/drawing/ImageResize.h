#pragma once

#include "platform/ui/view/Image.h"

/// Makes small artwork stretch, and cuts, resizes and combines pictures. Any thread.

inline ui::Image autoResizableImageWithCapInsets(const ui::Image& image, const QMarginsF& insets) {
  return image.withCapInsets(insets);
}
/// Stretches only its middle one or two points.
ui::Image autoResizableImage(const ui::Image& image);
/// The same for a target that may be smaller than the picture.
ui::Image autoResizableImageInSize(const ui::Image& image, QSizeF size);
ui::Image stretchableImageByCenter(const ui::Image& image);

/// The rectangle is in pixels; each becomes a point.
ui::Image clipImage(const ui::Image& image, const QRectF& rect);
ui::Image changeToSize(const ui::Image& image, QSizeF size);
/// Lays the other one on top; in the middle without a rectangle.
ui::Image addImage(const ui::Image& image, const ui::Image& other, const QRectF& rect = {});
