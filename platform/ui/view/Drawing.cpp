#include "platform/ui/view/Drawing.h"

#include <QBuffer>
#include <QPainterPath>
#include <cmath>

namespace ui {

Image drawImage(QSizeF size, double scale, bool opaque,
                const std::function<void(QPainter&, const QRectF&)>& paint) {
  const QSize pixels(static_cast<int>(std::ceil(size.width() * scale)),
                     static_cast<int>(std::ceil(size.height() * scale)));
  if (pixels.isEmpty()) return {};
  QImage image(pixels, opaque ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
  image.fill(opaque ? Qt::black : Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  painter.scale(scale, scale);
  paint(painter, QRectF(QPointF(), size));
  painter.end();
  return Image(std::move(image), scale);
}

void drawPixels(QPainter& painter, const QRectF& target, const QImage& pixels,
                const QRectF& source) {
  const QTransform& matrix = painter.worldTransform();
  const QRectF part = source.isNull() ? QRectF(pixels.rect()) : source;
  if (matrix.type() <= QTransform::TxScale && matrix.m11() > 0 && matrix.m22() > 0) {
    const QRectF device = matrix.mapRect(target);
    const bool same = std::abs(device.width() - part.width()) < 0.75 &&
                      std::abs(device.height() - part.height()) < 0.75;
    if (same) {
      painter.setWorldMatrixEnabled(false);
      painter.drawImage(device.topLeft().toPoint(), pixels, part.toRect());
      painter.setWorldMatrixEnabled(true);
      return;
    }
  }
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(target, pixels, part);
}

void drawHairline(QPainter& painter, QPointF from, QPointF to, const QColor& color) {
  const QTransform& matrix = painter.worldTransform();
  const QPointF a = matrix.map(from);
  const QPointF b = matrix.map(to);
  QRectF line(QPointF(std::floor(std::min(a.x(), b.x())), std::floor(std::min(a.y(), b.y()))),
              QPointF(std::round(std::max(a.x(), b.x())), std::round(std::max(a.y(), b.y()))));
  line.setWidth(std::max(line.width(), 1.0));
  line.setHeight(std::max(line.height(), 1.0));
  if (a.y() == b.y()) line.setHeight(1);
  if (a.x() == b.x()) line.setWidth(1);
  painter.setWorldMatrixEnabled(false);
  painter.fillRect(line, color);
  painter.setWorldMatrixEnabled(true);
}

void fillRounded(QPainter& painter, const QRectF& rect, double radius, const QBrush& brush) {
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(brush);
  painter.drawRoundedRect(rect, radius, radius);
}

void keepInside(QPainter& painter, const QRectF& target, const Image& mask) {
  const auto mode = painter.compositionMode();
  painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  mask.draw(painter, target);
  painter.setCompositionMode(mode);
}

void multiplyWith(QPainter& painter, const QRectF& target, const QColor& color) {
  const auto mode = painter.compositionMode();
  painter.setCompositionMode(QPainter::CompositionMode_Multiply);
  painter.fillRect(target, color);
  painter.setCompositionMode(mode);
}

void drawRadialGradient(QPainter& painter, const QRectF& rect, QPointF center, double radius,
                        const QColor& inner, const QColor& outer) {
  QRadialGradient gradient(center, radius);
  gradient.setColorAt(0, inner);
  gradient.setColorAt(1, outer);
  painter.fillRect(rect, gradient);
}

Image cropped(const Image& image, const QRectF& rect) {
  const QRectF pixels(rect.topLeft() * image.scale(), rect.size() * image.scale());
  const QRect inside = pixels.toAlignedRect() & image.pixels().rect();
  return inside.isEmpty() ? Image() : Image(image.pixels().copy(inside), image.scale());
}

Image resized(const Image& image, QSizeF size) {
  const QSize pixels = (size * image.scale()).toSize();
  if (image.isNull() || pixels.isEmpty()) return {};
  return Image(image.pixels().scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
               image.scale());
}

Image turned(const Image& image, int quarters) {
  const int turns = ((quarters % 4) + 4) % 4;
  if (image.isNull() || turns == 0) return image;
  return Image(image.pixels().transformed(QTransform().rotate(90 * turns)), image.scale());
}

Image grey(const Image& image) {
  QImage result = image.pixels().convertToFormat(QImage::Format_ARGB32);
  for (int y = 0; y < result.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(result.scanLine(y));
    for (int x = 0; x < result.width(); ++x) {
      const int light = qGray(line[x]);
      line[x] = qRgba(light, light, light, qAlpha(line[x]));
    }
  }
  return Image(std::move(result), image.scale());
}

namespace {

/// Running sums along one row or column; the edge pixel continues outwards.
void blurLine(const QRgb* from, QRgb* to, int count, int step, int box) {
  const int before = box / 2;
  const int after = box - before - 1;
  const auto at = [&](int i) { return from[std::clamp(i, 0, count - 1) * step]; };
  int sum[4] = {};
  const auto add = [&sum](QRgb pixel, int sign) {
    for (int c = 0; c < 4; ++c) sum[c] += sign * static_cast<int>((pixel >> (8 * c)) & 255);
  };
  for (int i = -before; i <= after; ++i) add(at(i), 1);
  for (int i = 0; i < count; ++i) {
    QRgb pixel = 0;
    for (int c = 0; c < 4; ++c) pixel |= static_cast<QRgb>((sum[c] + box / 2) / box) << (8 * c);
    to[i * step] = pixel;
    add(at(i + after + 1), 1);
    add(at(i - before), -1);
  }
}

}  // namespace

Image boxBlurred(const Image& image, int box, int passes) {
  if (image.isNull() || box < 2) return image;
  QImage a = image.pixels().convertToFormat(QImage::Format_ARGB32_Premultiplied);
  QImage b(a.size(), a.format());
  const int stride = static_cast<int>(a.bytesPerLine() / 4);
  auto* first = reinterpret_cast<QRgb*>(a.bits());
  auto* second = reinterpret_cast<QRgb*>(b.bits());
  for (int pass = 0; pass < passes; ++pass) {
    for (int y = 0; y < a.height(); ++y) {
      blurLine(first + y * stride, second + y * stride, a.width(), 1, box);
    }
    for (int x = 0; x < a.width(); ++x) blurLine(second + x, first + x, a.height(), stride, box);
  }
  return Image(std::move(a), image.scale());
}

namespace {

QByteArray encoded(const Image& image, const char* format, int quality) {
  QByteArray file;
  QBuffer buffer(&file);
  if (image.isNull() || !buffer.open(QIODevice::WriteOnly)) return {};
  return image.pixels().save(&buffer, format, quality) ? file : QByteArray();
}

}  // namespace

QByteArray jpegFile(const Image& image, double quality) {
  return encoded(image, "JPEG", static_cast<int>(std::lround(quality * 100)));
}
QByteArray pngFile(const Image& image) {
  return encoded(image, "PNG", -1);
}

}  // namespace ui
