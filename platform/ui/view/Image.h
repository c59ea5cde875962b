#pragma once

#include <QImage>
#include <QMarginsF>
#include <QPainter>
#include <QString>
#include <functional>
#include <memory>

namespace ui {

/// A picture to show: pixels, how many of them make a point, and what stretches. A value, cheap to
/// copy, any thread. Null without pixels.
class Image {
 public:
  Image() = default;
  explicit Image(QImage pixels, double scale = 1);

  /// A picture of the client's own set, with or without ".png" and "@2x". An unknown name gives
  /// a null image and is logged once.
  static Image named(const QString& name);
  /// From the bytes of a picture file, turned upright; null when they are broken. With a limit, the
  /// longer side is not decoded larger than that many pixels.
  static Image decoded(const QByteArray& file, int longestPixels = 0, double scale = 1);
  static Image ofColor(const QColor& color, QSizeF size = {1, 1});
  /// Vector art: `render` runs again, once, for each other scale that the picture is painted at.
  static Image scalable(const QString& name, double scale, std::function<Image(double)> render);

  bool isNull() const { return pixels_.isNull(); }
  explicit operator bool() const { return !isNull(); }
  QSizeF size() const { return QSizeF(pixels_.size()) / scale_; }
  double scale() const { return scale_; }
  const QImage& pixels() const { return pixels_; }
  /// Of a named picture, also when tinted or stretched; else null.
  QString name() const;

  /// The margins keep their size when the picture is stretched.
  Image withCapInsets(const QMarginsF& insets) const;
  const QMarginsF& capInsets() const { return insets_; }
  /// The same shape in one colour.
  Image tinted(const QColor& color) const;

  void draw(QPainter& painter, const QRectF& target) const;

  bool operator==(const Image& other) const {
    return pixels_.cacheKey() == other.pixels_.cacheKey() && insets_ == other.insets_;
  }

 private:
  class Source;
  void drawSlices(QPainter& painter, const QRectF& target) const;

  std::shared_ptr<Source> source_;
  QImage pixels_;
  double scale_ = 1;
  QMarginsF insets_;
};

}  // namespace ui
