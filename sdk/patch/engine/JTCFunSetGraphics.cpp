// The geometry and image functions of scripts.

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QTransform>
#include <list>

#include "sdk/patch/engine/JTCFunSet.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace patch {
namespace {

struct Vector {
  double dx, dy;
};

struct Affine {
  double a, b, c, d, tx, ty;

  static Affine of(const QTransform& m) {
    return {m.m11(), m.m12(), m.m21(), m.m22(), m.dx(), m.dy()};
  }
  QTransform qt() const { return {a, b, c, d, tx, ty}; }
};

}  // namespace

template <>
constexpr auto kStructEncoding<Vector> = "{CGVector=dd}";
template <>
constexpr auto kStructEncoding<Affine> = "{CGAffineTransform=dddddd}";

namespace {

constexpr double kMaxImageSide = 8192;

/// Reads texts such as "{{1, 2}, {3, 4}}"; all zero when the count of numbers is another.
template <class Structure>
Structure fromString(const QString& text) {
  const QStringList parts = QString(text).remove('{').remove('}').split(',');
  std::array<double, sizeof(Structure) / sizeof(double)> numbers{};
  if (parts.size() == std::ssize(numbers))
    std::ranges::transform(parts, numbers.begin(),
                           [](const QString& part) { return part.toDouble(); });
  return std::bit_cast<Structure>(numbers);
}

struct ImageContext {
  QImage image;
  QPainter painter;
};
thread_local std::list<ImageContext> imageContexts;

void beginImageContext(const QSizeF& size, bool isOpaque, double scale) {
  if (!(scale > 0)) scale = 1;
  ImageContext& context = imageContexts.emplace_back();
  const QSizeF pixels = size * scale;
  if (pixels.isEmpty() || !(std::max(pixels.width(), pixels.height()) <= kMaxImageSide)) return;
  context.image = QImage(pixels.toSize(), QImage::Format_ARGB32_Premultiplied);
  context.image.setDevicePixelRatio(scale);
  context.image.fill(isOpaque ? Qt::black : Qt::transparent);
  context.painter.begin(&context.image);
}

void endImageContext() {
  if (!imageContexts.empty()) imageContexts.pop_back();
}

void* currentContext() {
  return imageContexts.empty() ? nullptr : &imageContexts.back();
}

QVariant currentImage() {
  if (imageContexts.empty() || imageContexts.back().image.isNull()) return {};
  return imageContexts.back().image.copy();
}

void concatCTM(void* address, const Affine& transform) {
  for (ImageContext& context : imageContexts) {
    if (&context == address) context.painter.setTransform(transform.qt(), true);
  }
}

QVariant encode(const QVariant& image, const char* format, double quality) {
  QBuffer buffer;
  const int percent = static_cast<int>(integerBits(std::clamp(quality, 0.0, 1.0) * 100));
  return image.value<QImage>().save(&buffer, format, percent) ? buffer.data() : QVariant();
}

}  // namespace

void JTCFunSet::addGraphics() {
  using A = const Affine&;
  ClassBuilder<JTCFunSet>("JTCFunSet")
      .classMethod("UIGraphicsGetCurrentContext", &currentContext)
      .classMethod("UIGraphicsBeginImageContext:",
                   [](const QSizeF& size) { beginImageContext(size, false, 1); })
      .classMethod("UIGraphicsBeginImageContextWithOptions:::", &beginImageContext)
      .classMethod("UIGraphicsGetImageFromCurrentImageContext", &currentImage)
      .classMethod("UIGraphicsEndImageContext", &endImageContext)
      .classMethod("CGContextConcatCTM::", &concatCTM)
      .classMethod(
          "UIImageJPEGRepresentation::",
          [](const QVariant& image, double quality) { return encode(image, "JPEG", quality); })
      .classMethod("UIImagePNGRepresentation:",
                   [](const QVariant& image) { return encode(image, "PNG", 0.5); })
      .classMethod("CGRectFromString:", &fromString<QRectF>)
      .classMethod("CGSizeFromString:", &fromString<QSizeF>)
      .classMethod("CGPointFromString:", &fromString<QPointF>)
      .classMethod("CGVectorFromString:", &fromString<Vector>)
      .classMethod("CGAffineTransformMakeTranslation::",
                   [](double x, double y) { return Affine{1, 0, 0, 1, x, y}; })
      .classMethod("CGAffineTransformMakeScale::",
                   [](double x, double y) { return Affine{x, 0, 0, y, 0, 0}; })
      .classMethod("CGAffineTransformMakeRotation:",
                   [](double angle) { return Affine::of(QTransform().rotateRadians(angle)); })
      .classMethod("CGAffineTransformTranslate:::",
                   [](A m, double x, double y) { return Affine::of(m.qt().translate(x, y)); })
      .classMethod("CGAffineTransformScale:::",
                   [](A m, double x, double y) { return Affine::of(m.qt().scale(x, y)); })
      .classMethod("CGAffineTransformRotate::",
                   [](A m, double angle) { return Affine::of(m.qt().rotateRadians(angle)); })
      .classMethod("CGRectApplyAffineTransform::",
                   [](const QRectF& rect, A m) { return m.qt().mapRect(rect); });
}

}  // namespace patch
