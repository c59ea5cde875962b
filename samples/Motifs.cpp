#include "samples/Motifs.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>
#include <numbers>

#include "samples/Dice.h"

namespace samples {
namespace {

constexpr double kSide = 100;

/// Paints motifs on a square of 100 units; each public method is one.
class Painter {
 public:
  Painter(QPainter& painter, Dice& dice) : painter_(painter), dice_(dice) {}

  void sea() {
    backdrop(0x3E9BE0, 0xD8F0FF);
    clouds();
    band(52, 0x1B78B8, 0x3FD0D4);
    const double x = dice_(25, 65);
    polygon({{x, 26}, {x + 17, 56}, {x, 56}}, Qt::white);
    polygon({{x - 1.5, 33}, {x - 1.5, 56}, {x - 12, 56}}, bright());
    polygon({{x - 14, 57.5}, {x + 18, 57.5}, {x + 12, 63}, {x - 9, 63}}, 0x7A3B2E);
    ridge(80, 2, 0xF3DFAE);
  }

  void town() {
    backdrop(0x8FC7F2, 0xFDF1DC);
    for (double x = -4, width = 0; x < kSide; x += width) {
      width = dice_(15, 22);
      const double top = dice_(32, 52);
      box({x, top, width, 60}, pastel());
      polygon({{x - 1, top}, {x + width / 2, top - 11}, {x + width + 1, top}}, 0xB5523B);
      windows({x + 3, top + 4, width - 6, 70 - top}, 3.5, 0x3B5675, 1);
    }
    band(82, 0x8C8F96, 0x62656C);
  }

  void night() {
    backdrop(0x070B2A, 0x3A2C6B);
    specks(70, 0.3, Qt::white);
    circle({dice_(20, 80), dice_(20, 28)}, 6, 0xFFF4C9);
    for (double x = 0, width = 0; x < kSide; x += width + 1) {
      width = dice_(9, 15);
      const double top = dice_(35, 68);
      box({x, top, width, 70}, 0x10132B);
      windows({x + 1.5, top + 2, width - 3, 70}, 1.4, 0xFFD56B, 0.55);
    }
  }

  void food() {
    backdrop(0x9A6238, 0x6E4022);
    for (double y = 0; y < kSide; y += 14) box({0, y, kSide, 0.5}, 0x55301A);
    circle({52, 52}, 35, QColor(0, 0, 0, 60));
    circle({50, 50}, 35, 0xFAFAF6);
    circle({50, 50}, 29, 0xE2A856);
    circle({50, 50}, 26, 0xF7D774);
    for (int i = 0; i < 22; ++i) {
      circle(around({50, 50}, i * 2.4, 4.8 * std::sqrt(i + dice_(0, 1))), i % 2 ? 3.4 : 1.8,
             i % 2 ? 0xC9372C : 0x3F8F3A);
    }
  }

  void flowers() {
    backdrop(0x5FA84B, 0x1E5B2E);
    specks(40, 4, QColor(200, 255, 160, 30));
    const QColor petals = bright().lighter(125);
    for (int flower = 0; flower < 7; ++flower) {
      const QPointF middle = around({50, 50}, flower * 2.4 + dice_(0, 0.5), 16 * std::sqrt(flower));
      const double size = dice_(4, 6);
      for (int i = 0; i < 6; ++i) circle(around(middle, i * 1.047, size * 1.4), size, petals);
      circle(middle, size * 0.8, 0xFFD93B);
    }
  }

  void page() {
    backdrop(0x9EA3AB, 0x767B84);
    painter_.translate(50, 50);
    painter_.rotate(dice_(-7, 7));
    box({-30, -40, 62, 82}, QColor(0, 0, 0, 50));
    box({-31, -41, 62, 82}, 0xFDFCF7);
    box({-24, -33, dice_(22, 38), 3}, 0x22272F);
    for (double y = -25; y < 26; y += 4) box({-24, y, dice_(34, 48), 1.1}, 0x7C838E);
    circle({dice_(5, 18), 27}, 7, QColor(215, 40, 40, 150));
  }

  void mountains() {
    backdrop(0x2F6FC4, 0xCFE6FA);
    for (const double base : {20, 78, 48}) {
      const QPointF top(base + dice_(-8, 8), dice_(20, 36));
      polygon({top, top + QPointF(54, 72), top + QPointF(-54, 72)},
              QColor(0x66748F).darker(70 + qRound(base / 2)));
      polygon({top, top + QPointF(12, 16), top + QPointF(4, 13), top + QPointF(-2, 19),
               top + QPointF(-10.5, 14)},
              Qt::white);
    }
    ridge(76, 3, 0x4E9A51);
  }

  void forest() {
    backdrop(0xFFE9B8, 0xF2A03D);
    for (int i = 0; i < 9; ++i) {
      const QPointF crown(i * 12 + dice_(-3, 3), dice_(28, 52));
      box({crown.x() - 1.2, crown.y(), 2.4, 70}, 0x4B2C1A);
      circle(crown, dice_(10, 15), QColor::fromHsvF(dice_(0, 0.11), 0.85, 0.88));
    }
    ridge(80, 1.5, 0x9C4A1C);
  }

  void sunset() {
    backdrop(0x6A2C84, 0xFFB347);
    circle({dice_(30, 70), dice_(48, 58)}, 15, 0xFFE9A0);
    ridge(64, 4, 0xC4513B);
    ridge(73, 5, 0x8A2F3B);
    ridge(83, 4, 0x4A1C38);
  }

  void balloons() {
    backdrop(0x7FD1F5, 0xFFFFFF);
    clouds();
    for (int i = 0; i < 3; ++i) {
      const QPointF at(22 + 28 * i, dice_(28, 58));
      const double size = dice_(8, 14);
      const QColor color = bright();
      polygon({at + QPointF(-0.8, 0.6) * size, at + QPointF(0.8, 0.6) * size,
               at + QPointF(0, 1.55) * size},
              color);
      circle(at, size, color);
      oval(at, size * 0.35, size, Qt::white);
      box({at + QPointF(-0.15, 1.5) * size, QSizeF(0.3, 0.25) * size}, 0x7A4B2A);
    }
  }

  void cat() {
    const QColor wall = pastel();
    backdrop(wall, wall.darker(125));
    const QColor fur = QColor::fromHsvF(0.08, dice_(0, 0.8), dice_(0.35, 0.95));
    oval({50, 98}, 30, 32, fur.darker(112));
    oval({50, 52}, 27, 23, fur);
    for (const double side : {-1, 1}) {
      polygon({{50 + side * 26, 46}, {50 + side * 24, 18}, {50 + side * 6, 32}}, fur);
      circle({50 + side * 11, 49}, 5, 0xC8E66B);
      oval({50 + side * 11, 49}, 1.6, 4.4, Qt::black);
      for (const double y : {56, 61, 66})
        polygon({{50 + side * 8, 60}, {50 + side * 34, y}, {50 + side * 8, 60.8}}, Qt::white);
    }
    polygon({{47, 57}, {53, 57}, {50, 61}}, 0xE97F8F);
  }

  void fireworks() {
    backdrop(0x020208, 0x1A1030);
    for (int burst = 0; burst < 4; ++burst) {
      const QPointF middle(dice_(18, 82), dice_(22, 62));
      const double step = dice_(2, 3.6);
      const QColor color = bright().lighter(130);
      for (int ray = 0; ray < 20; ++ray) {
        for (int i = 1; i < 8; ++i)
          circle(around(middle, ray * std::numbers::pi / 10, i * step), 0.12 * i, color);
      }
    }
  }

  void snow() {
    backdrop(0x9DB4D0, 0xE8F0FA);
    ridge(68, 3, 0xFFFFFF);
    const double x = dice_(35, 65);
    circle({x, 67}, 16, 0xE9EFF8);
    circle({x, 43}, 11, 0xF8FBFF);
    box({x - 10, 51, 20, 4}, bright());
    box({x - 7, 22, 14, 11}, 0x22272F);
    box({x - 11, 32, 22, 2.5}, 0x22272F);
    for (const double side : {-4, 4}) circle({x + side, 40}, 1.2, Qt::black);
    polygon({{x, 42.5}, {x + 10, 45}, {x, 46}}, 0xF2793D);
    specks(90, 0.7, Qt::white);
  }

  void friends() {
    const QColor wall = pastel();
    backdrop(wall.lighter(110), wall);
    for (const double x : {31, 69}) {
      const QPointF head(x, dice_(40, 50));
      oval(head + QPointF(0, 46), 21, 34, bright());
      circle(head - QPointF(0, 3), 14.5, QColor::fromHsvF(0.07, 0.6, dice_(0.1, 0.5)));
      oval(head + QPointF(0, 1.5), 12, 12.5, QColor::fromHsvF(0.07, dice_(0.22, 0.45), 0.96));
      for (const double side : {-4.5, 4.5}) circle(head + QPointF(side, 0), 1.2, 0x22272F);
      painter_.setBrush(QColor(0xC9483F));
      painter_.drawChord(QRectF(head + QPointF(-4, 2), QSizeF(8, 7)), 0, -180 * 16);
    }
  }

 private:
  static QPointF around(QPointF middle, double angle, double distance) {
    return middle + QPointF(std::cos(angle), std::sin(angle)) * distance;
  }
  QColor bright() { return QColor::fromHsvF(dice_(0, 1), 0.75, 0.92); }
  QColor pastel() { return QColor::fromHsvF(dice_(0, 1), 0.32, 0.96); }

  void box(const QRectF& rect, const QColor& color) { painter_.fillRect(rect, color); }
  void circle(QPointF middle, double radius, const QColor& color) {
    oval(middle, radius, radius, color);
  }
  void oval(QPointF middle, double across, double down, const QColor& color) {
    painter_.setBrush(color);
    painter_.drawEllipse(middle, across, down);
  }
  void polygon(const QList<QPointF>& corners, const QColor& color) {
    painter_.setBrush(color);
    painter_.drawPolygon(QPolygonF(corners));
  }
  void backdrop(const QColor& top, const QColor& bottom) { band(0, top, bottom); }
  /// A gradient from this height to the bottom.
  void band(double y, const QColor& top, const QColor& bottom) {
    QLinearGradient gradient(0, y, 0, 85);
    gradient.setStops({{0, top}, {1, bottom}});
    painter_.fillRect(QRectF(0, y, kSide, kSide - y), gradient);
  }
  /// Ground below a wavy line.
  void ridge(double y, double swell, const QColor& color) {
    const double phase = dice_(0, 6);
    QList<QPointF> outline{{kSide, kSide}, {0, kSide}};
    for (double x = 0; x <= kSide; x += 2)
      outline << QPointF(x, y + swell * std::sin(phase + x / 14));
    polygon(outline, color);
  }
  void specks(int count, double radius, const QColor& color) {
    for (int i = 0; i < count; ++i) circle({dice_(0, kSide), dice_(0, kSide)}, radius, color);
  }
  void clouds() {
    for (int cloud = 0; cloud < 3; ++cloud) {
      const QPointF at{dice_(5, 95), dice_(15, 36)};
      oval(at, 11, 3, Qt::white);
      oval(at - QPointF(2, 2.5), 5.5, 3.5, Qt::white);
    }
  }
  void windows(const QRectF& wall, double size, const QColor& color, double litShare) {
    for (double y = wall.top(); y + size < wall.bottom(); y += size * 2.4) {
      for (double x = wall.left(); x + size <= wall.right(); x += size * 1.7) {
        if (dice_(0, 1) < litShare) box({x, y, size, size * 1.4}, color);
      }
    }
  }

  QPainter& painter_;
  Dice& dice_;
};

constexpr void (Painter::*kMotifs[])() = {
    &Painter::sea,      &Painter::food, &Painter::night,     &Painter::flowers, &Painter::page,
    &Painter::sunset,   &Painter::cat,  &Painter::mountains, &Painter::forest,  &Painter::fireworks,
    &Painter::balloons, &Painter::town, &Painter::friends,   &Painter::snow};

}  // namespace

QImage paintMotif(int number, QSize size) {
  Dice dice(static_cast<uint64_t>(number));
  QImage image(size, QImage::Format_RGB32);
  image.fill(Qt::black);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);

  const double longer = std::max(size.width(), size.height());
  const double zoom = dice(1.02, 1.25);
  const double shift = dice(-0.5, 0.5) * (zoom - 1) * longer;
  const double mirror = dice(0, 1) < 0.5 ? -1 : 1;
  painter.translate(size.width() / 2.0 + shift, size.height() / 2.0);
  painter.scale(mirror * zoom * longer / kSide, zoom * longer / kSide);
  painter.translate(-kSide / 2, -kSide / 2);
  Painter motifs(painter, dice);
  (motifs.*kMotifs[static_cast<size_t>(number) % std::size(kMotifs)])();

  painter.resetTransform();
  painter.fillRect(image.rect(), QColor::fromHsvF(dice(0, 1), 0.8, 1, 0.08f));
  return image;
}

}  // namespace samples
