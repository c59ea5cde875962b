#pragma once

#include "platform/ui/view/Image.h"

/// Frosted glass. Costs the same for every radius. Any thread.

/// The radius is in points. The saturation, 1 for unchanged, counts only where there is a blur. The
/// mask lets the blur through where it is opaque; the tint lies over everything.
ui::Image imgBluredWithRadius(const ui::Image& image, double radius, const QColor& tint,
                              double saturation = 1, const ui::Image& mask = {});
ui::Image imgWithLightAlpha(const ui::Image& image, double alpha, double radius, double saturation);
inline ui::Image imgWithBlur(const ui::Image& image) {
  return imgWithLightAlpha(image, 0.1, 5, 1);
}
