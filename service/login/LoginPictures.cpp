#include "service/login/LoginPictures.h"

#include <qrencode.h>

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>

#include "base/RandomSource.h"
#include "base/Text.h"

namespace service {
namespace {

constexpr QSize kPictureSize(260, 106);
constexpr int kLetterCount = 4;

/// A letter as strokes of points "xy" on a grid of 5 by 7.
struct Glyph {
  char letter;
  std::string_view strokes;
};
constexpr Glyph kGlyphs[] = {
    {'A', "062046 1434"},    {'E', "40000646 0333"}, {'F', "400006 0333"}, {'H', "0006 4046 0343"},
    {'K', "0006 400346"},    {'L', "000646"},        {'M', "0600244046"},  {'N', "06004640"},
    {'P', "06003041423303"}, {'T', "0040 2026"},     {'V', "002640"},      {'W', "0016223640"},
    {'X', "0046 4006"},      {'Y', "002340 2326"},   {'Z', "00400646"},    {'U', "000516364540"},
};

double between(double low, double high) {
  return low + (high - low) * static_cast<double>(base::random().below(1000)) / 1000;
}

QPen pen(double width) {
  return {Qt::black, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin};
}

/// In a few shades of one ink: clients refuse a reply of more than 10 KB.
QImage inked(const QImage& grey) {
  QList<QRgb> greys;
  QList<QRgb> shades;
  for (int level = 0; level <= 255; level += 51) {
    const auto mix = [level](int ink) { return ink + (244 - ink) * level / 255; };
    greys << qRgb(level, level, level);
    shades << qRgb(mix(32), mix(72), mix(140));
  }
  QImage image = grey.convertToFormat(QImage::Format_Indexed8, greys);
  image.setColorTable(shades);
  return image;
}

void drawGlyph(QPainter& painter, const Glyph& glyph, const QPointF& centre) {
  const double step = between(8, 10);
  QTransform place;
  place.translate(centre.x(), centre.y()).rotate(between(-18, 18)).scale(step, step);
  painter.setPen(pen(5));
  for (const std::string_view stroke : base::split(glyph.strokes, ' ')) {
    QPolygonF points;
    for (size_t at = 0; at + 1 < stroke.size(); at += 2) {
      points << QPointF(stroke[at] - '2' + between(-.2, .2),
                        stroke[at + 1] - '3' + between(-.2, .2));
    }
    painter.drawPolyline(place.map(points));
  }
}

void drawStrayLine(QPainter& painter) {
  const double width = kPictureSize.width();
  const auto anyHeight = [] { return between(0, kPictureSize.height()); };
  QPainterPath line({0, anyHeight()});
  const QPolygonF points = {
      {width / 3, anyHeight()}, {width * 2 / 3, anyHeight()}, {width, anyHeight()}};
  line.cubicTo(points[0], points[1], points[2]);
  painter.strokePath(line, pen(1.5));
}

QByteArray png(const QImage& image) {
  QBuffer buffer;
  image.save(&buffer, "PNG");
  return buffer.data();
}

}  // namespace

PictureCode drawPictureCode() {
  QImage image(kPictureSize, QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  QString letters;
  for (int place = 0; place < kLetterCount; ++place) {
    const Glyph& glyph = kGlyphs[base::random().below(std::size(kGlyphs))];
    letters += glyph.letter;
    drawGlyph(painter, glyph, {43.0 + 58 * place, kPictureSize.height() / 2.0 + between(-9, 9)});
    drawStrayLine(painter);
  }
  painter.end();
  return {letters, png(inked(image))};
}

QByteArray drawQrCode(const QString& text, const QRParams& params) {
  const auto level = static_cast<QRecLevel>(std::min<uint32_t>(params.dwQREcLevel, QR_ECLEVEL_H));
  const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
      QRcode_encodeString8bit(text.toUtf8().constData(), 0, level), &QRcode_free);
  if (!code) return {};
  const int margin = static_cast<int>(std::min(params.dwQRMargin, 16u));
  const int side = code->width + 2 * margin;
  QImage modules(side, side, QImage::Format_Mono);
  modules.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
  modules.fill(0);
  for (int at = 0; at < code->width * code->width; ++at) {
    modules.setPixel(margin + at % code->width, margin + at / code->width, code->data[at] & 1);
  }
  return png(modules.scaledToWidth(side * static_cast<int>(std::clamp(params.dwQRSize, 1u, 16u))));
}

}  // namespace service
