#include "app/shared/views/drawing/ImageBlurGlass.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

constexpr double kEpsilon = 1.1920928955078125e-7;

/// How much of each colour that goes in (row) comes out as each (column): blue, green, red.
using Matrix = std::array<std::array<int, 3>, 3>;

Matrix saturationMatrix(double s) {
  const auto whole = [](double share) { return static_cast<int>(std::lround(share * 256)); };
  const int blue = whole(0.0722 - 0.0722 * s);
  const int green = whole(0.7152 - 0.7152 * s);
  const int red = whole(0.2126 - 0.2126 * s);
  return {{{whole(0.0722 + 0.9278 * s), blue, blue},
           {green, whole(0.7152 + 0.2848 * s), green},
           {red, red, whole(0.2126 + 0.7873 * s)}}};
}

Image saturated(const Image& image, double saturation) {
  const Matrix m = saturationMatrix(saturation);
  QImage pixels = image.pixels().convertToFormat(QImage::Format_ARGB32_Premultiplied);
  for (int y = 0; y < pixels.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(pixels.scanLine(y));
    for (int x = 0; x < pixels.width(); ++x) {
      const int alpha = qAlpha(line[x]);
      const int in[] = {qBlue(line[x]), qGreen(line[x]), qRed(line[x])};
      const auto out = [&](int color) {
        const int sum = in[0] * m[0][color] + in[1] * m[1][color] + in[2] * m[2][color];
        return std::clamp(sum / 256, 0, alpha);
      };
      line[x] = qRgba(out(2), out(1), out(0), alpha);
    }
  }
  return Image(std::move(pixels), image.scale());
}

Image blurred(const Image& image, double radius, double scale) {
  const Image atScale =
      image.scale() == scale
          ? image
          : ui::drawImage(image.size(), scale, false, [&](QPainter& painter, const QRectF& rect) {
              image.draw(painter, rect);
            });
  const double width = radius * scale * 3 * std::sqrt(2 * M_PI) / 4 + 0.5;
  return ui::boxBlurred(atScale, static_cast<int>(width) | 1, 3);
}

}  // namespace

Image imgBluredWithRadius(const Image& image, double radius, const QColor& tint, double saturation,
                          const Image& mask) {
  if (!image) return {};
  const double scale = ui::Screen::main().scale();
  Image effect;
  if (radius > kEpsilon) {
    effect = blurred(image, radius, scale);
    if (std::abs(saturation - 1) > kEpsilon) effect = saturated(effect, saturation);
    if (mask) {
      effect =
          ui::drawImage(image.size(), scale, false, [&](QPainter& painter, const QRectF& rect) {
            effect.draw(painter, rect);
            ui::keepInside(painter, rect, mask);
          });
    }
  }
  return ui::drawImage(image.size(), scale, false, [&](QPainter& painter, const QRectF& rect) {
    image.draw(painter, rect);
    effect.draw(painter, rect);
    if (tint.isValid()) painter.fillRect(rect, tint);
  });
}

Image imgWithLightAlpha(const Image& image, double alpha, double radius, double saturation) {
  return imgBluredWithRadius(image, radius, QColor::fromRgbF(1, 1, 1, static_cast<float>(alpha)),
                             saturation);
}
