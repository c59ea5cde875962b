#include "platform/ui/view/Drawing.h"

#include <QBuffer>
#include <QPainterPath>
#include <cmath>
#include <vector>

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
      // Smoothing changes nothing here, but would make half transparent pictures slow.
      const bool smooth = painter.testRenderHint(QPainter::SmoothPixmapTransform);
      painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
      painter.setWorldMatrixEnabled(false);
      painter.drawImage(device.topLeft().toPoint(), pixels, part.toRect());
      painter.setWorldMatrixEnabled(true);
      painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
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

void drawRadialGradient(QPainter& painter, const QRectF& rect, QPointF center, double radius,
                        const QColor& inner, const QColor& outer) {
  QRadialGradient gradient(center, radius);
  gradient.setColorAt(0, inner);
  gradient.setColorAt(1, outer);
  painter.fillRect(rect, gradient);
}

Image resized(const Image& image, QSizeF size) {
  const QSize pixels = (size * image.scale()).toSize();
  if (image.isNull() || pixels.isEmpty()) return {};
  return Image(image.pixels().scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
               image.scale());
}

namespace {

/// Writes the averages of the sums and moves the box on by a row. Single colours and no overlap let
/// the compiler handle many at once, which wants O3.
__attribute__((optimize("O3"))) void blurRow(uchar* __restrict target, int* __restrict sums,
                                             const uchar* __restrict coming,
                                             const uchar* __restrict going, int length,
                                             float share) {
  for (int i = 0; i < length; ++i) {
    target[i] = static_cast<uchar>(static_cast<int>(static_cast<float>(sums[i]) * share + 0.5f));
    sums[i] += coming[i] - going[i];
  }
}

/// Makes each row the average of a box of rows; the outer ones continue outwards.
void blurDown(const QImage& from, QImage& to, int box) {
  const uchar* const source = from.constBits();
  uchar* const target = to.bits();
  const qsizetype stride = from.bytesPerLine();
  const int last = from.height() - 1;
  const auto row = [&](int y) { return source + std::clamp(y, 0, last) * stride; };
  const int length = from.width() * 4;
  const int before = box / 2;
  std::vector<int> sums(static_cast<size_t>(length));
  for (int y = -before; y < box - before; ++y) {
    const uchar* const coming = row(y);
    for (int i = 0; i < length; ++i) sums[static_cast<size_t>(i)] += coming[i];
  }
  for (int y = 0; y <= last; ++y) {
    blurRow(target + y * stride, sums.data(), row(y + box - before), row(y - before), length,
            1.0f / static_cast<float>(box));
  }
}

void blurDown(QImage& image, int box, int passes) {
  QImage other(image.size(), image.format());
  for (int pass = 0; pass < passes; ++pass) {
    blurDown(image, other, box);
    image.swap(other);
  }
}

}  // namespace

Image boxBlurred(const Image& image, int box, int passes) {
  if (image.isNull() || box < 2) return image;
  QImage pixels = image.pixels().convertToFormat(QImage::Format_ARGB32_Premultiplied);
  blurDown(pixels, box, passes);
  // Across is down on its side, and turning is cheap.
  pixels = pixels.transformed(QTransform().rotate(90));
  blurDown(pixels, box, passes);
  return Image(pixels.transformed(QTransform().rotate(-90)), image.scale());
}

namespace {

QByteArray encoded(const Image& image, const char* format, int quality) {
  QByteArray file;
  QBuffer buffer(&file);
  if (image.isNull() || !buffer.open(QIODevice::WriteOnly)) return {};
  return image.pixels().save(&buffer, format, quality) ? file : QByteArray();
}

}  // namespace

/// The format knows no transparency: what is clear would turn black.
QByteArray jpegFile(const Image& image, double quality) {
  const int percent = static_cast<int>(std::lround(quality * 100));
  if (!image.pixels().hasAlphaChannel()) return encoded(image, "JPEG", percent);
  QImage opaque(image.pixels().size(), QImage::Format_RGB32);
  opaque.fill(Qt::white);
  QPainter(&opaque).drawImage(0, 0, image.pixels());
  return encoded(Image(opaque), "JPEG", percent);
}
QByteArray pngFile(const Image& image) {
  return encoded(image, "PNG", -1);
}

}  // namespace ui
