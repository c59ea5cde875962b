#include "platform/ui/view/PictureRecipe.h"

#include <QFile>
#include <QSvgRenderer>

#include "platform/ui/view/Drawing.h"

/// Outside of all namespaces, as Qt's macro wants it.
static void loadPictures() {
  Q_INIT_RESOURCE(pictures);
}

namespace ui {
namespace {

using Recipes = QHash<QString, PictureRecipe>;

/// "24" or "240x104".
QSizeF parseSize(const QString& text) {
  return {text.section('x', 0, 0).toDouble(), text.section('x', -1).toDouble()};
}

Recipes readRecipes() {
  loadPictures();
  Recipes recipes;
  QFile file(QStringLiteral(":/pictures/pictures.txt"));
  if (!file.open(QIODevice::ReadOnly)) return recipes;
  for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    if (words.size() < 5 || line.startsWith('#')) continue;
    const QString& name = words[0];
    const QColor color("#" + words[4]);
    if (words[1] != "kind") {
      recipes[name] = {words[1], words[2], parseSize(words[3]), color};
      continue;
    }
    recipes["ico_" + name + "_small"] = {"tile", words[2], {40, 40}, color};
    recipes["dir_grid_" + name] = {"inset", words[2], {80, 80}, color};
    recipes["dir_grid_small_" + name] = {"inset", words[2], {50, 50}, color};
  }
  return recipes;
}

/// The square in the middle, with this share of the shorter side.
QRectF inner(const QRectF& rect, double share) {
  const double side = std::min(rect.width(), rect.height()) * share;
  return {rect.center() - QPointF(side, side) / 2, QSizeF(side, side)};
}

QColor faded(QColor color, float alpha) {
  color.setAlphaF(alpha);
  return color;
}

QLinearGradient downwards(const QRectF& rect, const QColor& top, const QColor& bottom) {
  QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
  gradient.setStops({{0, top}, {1, bottom}});
  return gradient;
}

/// Paints one recipe; each public method is a shape.
struct Artist {
  QPainter& painter;
  const PictureRecipe& recipe;
  QRectF rect;
  double pixel;
  bool foundIcon = true;

  void line() { icon(inner(rect, 1), recipe.color, stroke()); }
  void solid() { icon(inner(rect, 1), recipe.color, stroke(), true); }
  void disc() {
    fillRounded(painter, rect.adjusted(0.5, 0.5, -0.5, -0.5), rect.height() / 2, recipe.color);
    icon(inner(rect, 0.56), Qt::white, rect.height() < 30 ? 3 : 2, recipe.icon == "play");
  }
  void tile() {
    fillRounded(painter, rect, rect.height() * 0.2,
                downwards(rect, recipe.color.lighter(112), recipe.color));
    icon(inner(rect, 0.58), Qt::white, 1.9, recipe.icon == "folder");
  }
  void inset() {
    rect = inner(rect, 0.68);
    tile();
  }
  void plate() { fillRounded(painter, rect, radius(), recipe.color); }
  void frame() {
    painter.setPen(QPen(recipe.color, pixel));
    painter.drawRoundedRect(rect.adjusted(pixel / 2, pixel / 2, -pixel / 2, -pixel / 2), radius(),
                            radius());
  }
  void pill() { fillRounded(painter, rect, rect.height() / 2, recipe.color); }
  void button() {
    rect = QRectF(0, rect.center().y() - 22, rect.width(), 44);
    pill();
  }
  void ring() {
    painter.setPen(QPen(recipe.color, 1.2));
    painter.drawEllipse(rect.adjusted(1, 1, -1, -1));
  }
  void mark() {
    painter.setPen(QPen(QColor(0, 0, 0, 95), 1));
    painter.drawEllipse(rect.adjusted(0.5, 0.5, -0.5, -0.5));
    painter.setPen(QPen(recipe.color, 1.5));
    painter.drawEllipse(rect.adjusted(1.75, 1.75, -1.75, -1.75));
  }
  void empty() {
    const QRectF circle = inner(rect, 1);
    fillRounded(painter, circle, circle.width() / 2, faded(recipe.color, 0.16f));
    icon(inner(rect, 0.5), recipe.color, 1.5);
  }
  void blank() {
    painter.fillRect(rect, Qt::white);
    painter.fillRect(rect, faded(recipe.color, 0.25f));
    icon(inner(rect, 0.5), recipe.color, 1.5);
  }
  void bubble() {
    fillRounded(painter, rect, rect.height() / 2, QColor(0, 0, 0, 50));
    rect.adjust(pixel, pixel, -pixel, -2 * pixel);
    pill();
  }
  void callout() {
    constexpr double kTip = 6;
    constexpr double kTipCenter = 21;
    QPainterPath box;
    box.addRoundedRect(rect.adjusted(pixel, pixel, -pixel, -kTip), 8, 8);
    QPainterPath tip;
    const double y = rect.bottom() - kTip - 1;
    tip.addPolygon(QPolygonF({{kTipCenter - 8, y}, {kTipCenter, y + kTip}, {kTipCenter + 8, y}}));
    painter.setPen(QPen(QColor(0, 0, 0, 50), pixel));
    painter.setBrush(recipe.color);
    painter.drawPath(box.united(tip));
  }
  void shade() {
    painter.fillRect(rect, downwards(rect, Qt::transparent, faded(recipe.color, 0.6f)));
  }
  void wall() { painter.fillRect(rect, downwards(rect, recipe.color, Qt::black)); }

  void icon(const QRectF& place, const QColor& color, double width, bool filled = false) {
    if (recipe.icon != "-") foundIcon = drawIcon(painter, place, recipe.icon, color, width, filled);
  }
  /// Thinner lines on larger pictures look alike.
  double stroke() const { return rect.height() > 50 ? 1.4 : rect.height() > 30 ? 1.7 : 1.8; }
  double radius() const { return recipe.size.width(); }
};

const QHash<QString, void (Artist::*)()> kShapes{
    {"line", &Artist::line},   {"solid", &Artist::solid},   {"disc", &Artist::disc},
    {"tile", &Artist::tile},   {"inset", &Artist::inset},   {"plate", &Artist::plate},
    {"frame", &Artist::frame}, {"pill", &Artist::pill},     {"button", &Artist::button},
    {"ring", &Artist::ring},   {"mark", &Artist::mark},     {"empty", &Artist::empty},
    {"blank", &Artist::blank}, {"bubble", &Artist::bubble}, {"callout", &Artist::callout},
    {"shade", &Artist::shade}, {"wall", &Artist::wall}};

}  // namespace

const Recipes& PictureRecipe::all() {
  static const Recipes recipes = readRecipes();
  return recipes;
}

Image PictureRecipe::render(double scale) const {
  const auto paint = kShapes.value(shape);
  if (!paint) return {};
  const bool stretches = shape == "plate" || shape == "frame";
  const double cap = stretches ? size.width() : 0;
  const double side = std::max(2 * cap + 2, 4.0);
  bool isComplete = false;
  const Image image = drawImage(stretches ? QSizeF(side, side) : size, scale, false,
                                [&](QPainter& painter, const QRectF& rect) {
                                  Artist artist{painter, *this, rect, 1 / scale};
                                  (artist.*paint)();
                                  isComplete = artist.foundIcon;
                                });
  return isComplete ? image.withCapInsets({cap, cap, cap, cap}) : Image();
}

bool drawIcon(QPainter& painter, const QRectF& rect, const QString& name, const QColor& color,
              double stroke, bool filled) {
  loadPictures();
  QFile file(":/pictures/" + name + ".svg");
  if (!file.open(QIODevice::ReadOnly)) return false;
  QByteArray svg = file.readAll();
  const QByteArray colorName = color.name(QColor::HexRgb).toLatin1();
  svg.replace("currentColor", colorName);
  if (filled) svg.replace("fill=\"none\"", "fill=\"" + colorName + "\"");
  svg.replace("stroke-width=\"2\"", "stroke-width=\"" + QByteArray::number(stroke) + "\"");
  QSvgRenderer renderer(svg);
  const double before = painter.opacity();
  painter.setOpacity(before * color.alphaF());
  renderer.render(&painter, rect);
  painter.setOpacity(before);
  return true;
}

}  // namespace ui
