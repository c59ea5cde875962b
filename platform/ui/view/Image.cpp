#include "platform/ui/view/Image.h"

#include <cmath>
#include <map>
#include <mutex>

#include "platform/media/Pictures.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Pictures.h"

namespace ui {
namespace {

constexpr double kLargestScale = 8;

/// The nearest pixel corner. Slices that meet inside a pixel leave a light seam.
QPointF onPixel(const QPainter& painter, QPointF point) {
  const QTransform& matrix = painter.worldTransform();
  if (matrix.type() > QTransform::TxScale || !matrix.isInvertible()) return point;
  return matrix.inverted().map(QPointF(matrix.map(point).toPoint()));
}

}  // namespace

/// The renderings of one piece of vector art, by scale.
class Image::Source {
 public:
  Source(QString name, std::function<Image(double)> render)
      : name(std::move(name)), render_(std::move(render)) {}

  Image at(double scale) {
    {
      const std::lock_guard lock(mutex_);
      if (const auto found = images_.find(scale); found != images_.end()) return found->second;
    }
    const Image image = render_(scale);
    const std::lock_guard lock(mutex_);
    return images_.emplace(scale, image).first->second;
  }

  const QString name;

 private:
  const std::function<Image(double)> render_;
  std::mutex mutex_;
  std::map<double, Image> images_;
};

Image::Image(QImage pixels, double scale) : pixels_(std::move(pixels)), scale_(scale) {
  const auto format = pixels_.format();
  if (pixels_.isNull() || format == QImage::Format_RGB32 ||
      format == QImage::Format_ARGB32_Premultiplied) {
    return;
  }
  // The two formats that paint fast.
  pixels_ = std::move(pixels_).convertToFormat(
      pixels_.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
}

Image Image::named(const QString& name) {
  return namedPicture(name);
}

Image Image::decoded(const QByteArray& file, int longestPixels, double scale) {
  const QSize pixels(longestPixels, longestPixels);
  return Image(platform::media::decodePicture(file, {pixels}), scale);
}

Image Image::ofColor(const QColor& color, QSizeF size) {
  const Image image =
      drawImage(size, 1, color.alpha() == 255,
                [&](QPainter& painter, const QRectF& rect) { painter.fillRect(rect, color); });
  return image.withCapInsets({});
}

Image Image::scalable(const QString& name, double scale, std::function<Image(double)> render) {
  const auto source = std::make_shared<Source>(name, std::move(render));
  Image image = source->at(scale);
  image.source_ = source;
  return image;
}

QString Image::name() const {
  return source_ ? source_->name : QString();
}

Image Image::withCapInsets(const QMarginsF& insets) const {
  Image image = *this;
  image.insets_ = insets;
  return image;
}

Image Image::tinted(const QColor& color) const {
  if (isNull()) return {};
  if (source_) {
    const auto render = [source = source_, color](double scale) {
      return source->at(scale).tinted(color);
    };
    return scalable(name(), scale_, render).withCapInsets(insets_);
  }
  Image image = *this;
  image.pixels_ = pixels_.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&image.pixels_);
  painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
  painter.fillRect(image.pixels_.rect(), color);
  return image;
}

void Image::draw(QPainter& painter, const QRectF& target) const {
  if (isNull() || target.isEmpty()) return;
  // Only whole scales are the screen's; the others are frames of an animation.
  const double screenScale = painter.worldTransform().m11();
  if (source_ && screenScale == std::round(screenScale)) {
    const double enlarged = insets_.isNull() ? std::round(target.width() / size().width()) : 1;
    const double scale = std::clamp(screenScale * std::max(enlarged, 1.0), 1.0, kLargestScale);
    if (scale != scale_) return source_->at(scale).withCapInsets(insets_).draw(painter, target);
  }
  insets_.isNull() ? drawPixels(painter, target, pixels_) : drawSlices(painter, target);
}

void Image::drawSlices(QPainter& painter, const QRectF& target) const {
  const QSizeF full(pixels_.size());
  const double xs[] = {0, insets_.left() * scale_, full.width() - insets_.right() * scale_,
                       full.width()};
  const double ys[] = {0, insets_.top() * scale_, full.height() - insets_.bottom() * scale_,
                       full.height()};
  const double xt[] = {target.left(), target.left() + insets_.left(),
                       target.right() - insets_.right(), target.right()};
  const double yt[] = {target.top(), target.top() + insets_.top(),
                       target.bottom() - insets_.bottom(), target.bottom()};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const QRectF from(QPointF(xs[column], ys[row]), QPointF(xs[column + 1], ys[row + 1]));
      const QRectF to(onPixel(painter, {xt[column], yt[row]}),
                      onPixel(painter, {xt[column + 1], yt[row + 1]}));
      if (from.width() > 0 && from.height() > 0 && to.width() > 0 && to.height() > 0) {
        drawPixels(painter, to, pixels_, from);
      }
    }
  }
}

}  // namespace ui
