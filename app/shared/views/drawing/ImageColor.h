#pragma once

#include "platform/ui/view/Image.h"

/// Plain pictures of a colour, and pictures in another colour, with as many pixels as the screen
/// shows. Any thread.

/// Filled but for the padding.
ui::Image imageWithSize(QSizeF size, const QColor& color, const QMarginsF& padding = {});
/// With a line, one device pixel thick, along an edge.
ui::Image imageWithSizeTopBorderColor(QSizeF size, const QColor& color, const QColor& border);
ui::Image imageWithSizeBottomBorderColor(QSizeF size, const QColor& color, const QColor& border);
/// The shape of one of the client's own pictures.
ui::Image imageWithMask(const QString& name, const QColor& color);
inline ui::Image changeColor(const ui::Image& image, const QColor& color) {
  return image.tinted(color);
}
ui::Image imageByApplyingAlpha(const ui::Image& image, double alpha);
