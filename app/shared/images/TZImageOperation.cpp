#include "app/shared/images/TZImageOperation.h"

#include <QLocale>
#include <cmath>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

QString number(double value) {
  return QString::number(value, 'g', QLocale::FloatingPointShortest);
}

/// The pixels again, as many to a point as the screen has.
Image atScreenScale(const Image& image) {
  return Image(image.pixels(), ui::Screen::main().scale());
}

}  // namespace

QString TZImagePredrawOperation::operationName() const {
  return QStringLiteral("TZImagePredrawOperation:%1,{%2, %3}")
      .arg(mode_)
      .arg(number(size_.width()), number(size_.height()));
}

TZImageResult TZImagePredrawOperation::processOperation(const Image& image) const {
  if (!image || size_.isEmpty()) return {};
  const double scale = ui::Screen::main().scale();
  const QRectF place = TZImageUtil::resultRectFromInteralSize(image.size(), size_, mode_, focus_);
  const QSize pixels(static_cast<int>(std::ceil(place.width() * scale)),
                     static_cast<int>(std::ceil(place.height() * scale)));
  const bool covers = place.width() >= size_.width() && place.height() >= size_.height();
  const bool opaque = !image.pixels().hasAlphaChannel() && covers;
  // Made smaller by averaging first: drawing alone would skip pixels and flicker.
  const bool shrinks = !pixels.isEmpty() && pixels.width() < image.pixels().width();
  const Image fitted =
      shrinks
          ? Image(image.pixels().scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation))
          : image;
  return {ui::drawImage(
              size_, scale, opaque,
              [&](QPainter& painter, const QRectF&) {
                if (pixels.isEmpty()) return;
                ui::drawPixels(painter, {place.topLeft(), QSizeF(pixels) / scale}, fitted.pixels());
              }),
          {}};
}

TZImageResult TZImageBlurOperation::processOperation(const Image& image) const {
  if (image.size().width() < 1 || image.size().height() < 1) return {};
  constexpr double kEpsilon = 1.1920928955078125e-07;
  Image blurred = image;
  if (blurRadius_ > kEpsilon) {
    // Three passes of a box this wide look like a soft lens of the radius.
    const double radius = blurRadius_ * image.scale();
    const double width = radius - 2 < kEpsilon ? 2.1299712059732503
                                               : (radius * 3 * std::sqrt(2 * M_PI) / 4 + 0.5) / 2;
    blurred = ui::boxBlurred(image, static_cast<int>(width) | 1, 3);
  }
  if (!blurTintColor_.isValid()) return {blurred, {}};
  return {ui::drawImage(image.size(), image.scale(), !image.pixels().hasAlphaChannel(),
                        [&](QPainter& painter, const QRectF& rect) {
                          blurred.draw(painter, rect);
                          painter.fillRect(rect, blurTintColor_);
                        }),
          {}};
}

TZImageResult TZImageGrayOperation::processOperation(const Image& image) const {
  // One pixel to a point is enough, and a picture that has fewer gets no more.
  const double scale = std::min(1.0, image.scale());
  const QSize pixels = (image.size() * scale).toSize();
  if (pixels.isEmpty()) return {{}, TZImageUtil::error(QStringLiteral("gen gray error"))};
  const Image flat =
      ui::drawImage(QSizeF(pixels), 1, true,
                    [&](QPainter& painter, const QRectF& rect) { image.draw(painter, rect); });
  return {Image(flat.pixels().convertToFormat(QImage::Format_Grayscale8), scale), {}};
}

TZImageResult TZImageResizableImageOperation::processOperation(const Image& image) const {
  return {atScreenScale(image).withCapInsets(capInsets_), {}};
}

TZImageResult TZImageAutoResizableImageOperation::processOperation(const Image& image) const {
  const Image again = atScreenScale(image);
  const double x = again.size().width() / 2;
  const double y = again.size().height() / 2;
  return {again.withCapInsets({x, y, x, y}), {}};
}
