#pragma once

#include <QPainter>
#include <functional>
#include <optional>

#include "platform/ui/view/Image.h"

/// Small operations on pictures and painters. Any thread.
namespace ui {

/// Paints into a new picture of this size in points.
Image drawImage(QSizeF size, double scale, bool opaque,
                const std::function<void(QPainter& painter, const QRectF& rect)>& paint);

/// Pixels at a rectangle: unchanged and fast when each falls on one of the screen, else smooth.
void drawPixels(QPainter& painter, const QRectF& target, const QImage& pixels,
                const QRectF& source = {});
/// A line one device pixel thick, without smoothing. Horizontal or vertical.
void drawHairline(QPainter& painter, QPointF from, QPointF to, const QColor& color);
void fillRounded(QPainter& painter, const QRectF& rect, double radius, const QBrush& brush);
/// Keeps what is painted so far only where the mask is opaque.
void keepInside(QPainter& painter, const QRectF& target, const Image& mask);
void drawRadialGradient(QPainter& painter, const QRectF& rect, QPointF center, double radius,
                        const QColor& inner, const QColor& outer);

Image resized(const Image& image, QSizeF size);
/// One pass of a square box with this side in pixels; costs the same for every side.
Image boxBlurred(const Image& image, int box, int passes = 1);

QByteArray jpegFile(const Image& image, double quality = 0.9);
QByteArray pngFile(const Image& image);

/// A colour from 0xRRGGBB.
inline QColor rgb(uint32_t value, double alpha = 1) {
  return QColor::fromRgbF(((value >> 16) & 255) / 255.0f, ((value >> 8) & 255) / 255.0f,
                          (value & 255) / 255.0f, static_cast<float>(alpha));
}

}  // namespace ui
