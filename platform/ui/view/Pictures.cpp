#include "platform/ui/view/Pictures.h"

#include <QFile>
#include <QHash>
#include <QSvgRenderer>
#include <cmath>
#include <mutex>
#include <unordered_map>

#include "base/Process.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"

/// Outside of all namespaces, as Qt's macro wants it.
static void loadPictures() {
  Q_INIT_RESOURCE(pictures);
}

namespace ui {
namespace {

enum class Shape { line, solid, disc, tile, plate, ring, empty, bubble, shade, frame };

/// One line of pictures/pictures.txt, which explains the shapes.
struct Recipe {
  Shape shape = Shape::line;
  QString icon;
  double size = 0;
  QColor color;
};

using Recipes = QHash<QString, Recipe>;

Recipes readRecipes() {
  loadPictures();
  Recipes recipes;
  const QStringList shapes{"line", "solid", "disc",   "tile",  "plate",
                           "ring", "empty", "bubble", "shade", "frame"};
  QFile file(QStringLiteral(":/pictures/pictures.txt"));
  if (!file.open(QIODevice::ReadOnly)) return recipes;
  for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    if (words.size() < 5 || line.startsWith('#')) continue;
    const QString& name = words[0];
    const QColor color("#" + words[4]);
    if (words[1] != "kind") {
      const auto shape = static_cast<Shape>(shapes.indexOf(words[1]));
      recipes[name] = {shape, words[2], words[3].toDouble(), color};
      continue;
    }
    recipes["ico_" + name + "_small"] = {Shape::tile, words[2], 40, color};
    recipes["dir_grid_" + name] = {Shape::tile, words[2], 80, color};
    recipes["dir_grid_small_" + name] = {Shape::tile, words[2], 50, color};
  }
  return recipes;
}

void drawIcon(QPainter& painter, const QRectF& rect, const QString& name, const QColor& color,
              double stroke, bool filled) {
  loadPictures();
  QFile file(":/pictures/" + name + ".svg");
  if (!file.open(QIODevice::ReadOnly)) return;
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
}

QRectF inner(const QRectF& rect, double share) {
  const double margin = rect.width() * (1 - share) / 2;
  return rect.adjusted(margin, margin, -margin, -margin);
}

Image drawn(const Recipe& recipe) {
  const QColor& color = recipe.color;
  const double scale = Screen::main().scale();
  if (recipe.shape == Shape::plate || recipe.shape == Shape::frame) {
    if (recipe.size == 0) return Image::ofColor(color, {4, 4});
    const double side = recipe.size * 2 + 2;
    return drawImage({side, side}, scale, false,
                     [&](QPainter& painter, const QRectF& rect) {
                       if (recipe.shape == Shape::plate) {
                         return fillRounded(painter, rect, recipe.size, color);
                       }
                       const double half = 0.5 / scale;
                       painter.setPen(QPen(color, 1 / scale));
                       painter.drawRoundedRect(rect.adjusted(half, half, -half, -half), recipe.size,
                                               recipe.size);
                     })
        .withCapInsets({recipe.size, recipe.size, recipe.size, recipe.size});
  }
  // Thinner lines on larger pictures look alike.
  const double stroke = recipe.size > 50 ? 1.4 : recipe.size > 30 ? 1.7 : 1.8;
  return drawImage(
      {recipe.size, recipe.size}, scale, false, [&](QPainter& painter, const QRectF& rect) {
        const QString& icon = recipe.icon;
        switch (recipe.shape) {
          case Shape::line:
          case Shape::solid:
            return drawIcon(painter, rect, icon, color, stroke, recipe.shape == Shape::solid);
          case Shape::disc:
            fillRounded(painter, rect.adjusted(0.5, 0.5, -0.5, -0.5), rect.width() / 2, color);
            return drawIcon(painter, inner(rect, 0.56), icon, Qt::white, recipe.size < 30 ? 3 : 2,
                            icon == "play");
          case Shape::tile: {
            QLinearGradient light(rect.topLeft(), rect.bottomLeft());
            light.setColorAt(0, color.lighter(112));
            light.setColorAt(1, color);
            fillRounded(painter, rect, rect.width() * 0.2, light);
            return drawIcon(painter, inner(rect, 0.58), icon, Qt::white, 1.9, icon == "folder");
          }
          case Shape::ring:
            painter.setPen(QPen(color, 1.5));
            painter.setBrush(QColor(255, 255, 255, 60));
            painter.drawEllipse(rect.adjusted(1, 1, -1, -1));
            return;
          case Shape::empty: {
            QColor pale = color;
            pale.setAlphaF(0.16f);
            fillRounded(painter, rect, rect.width() / 2, pale);
            return drawIcon(painter, inner(rect, 0.5), icon, color, 1.5, false);
          }
          case Shape::bubble: {
            fillRounded(painter, rect, rect.height() / 2, QColor(0, 0, 0, 50));
            const double pixel = 1 / scale;
            const QRectF inside = rect.adjusted(pixel, pixel, -pixel, -2 * pixel);
            return fillRounded(painter, inside, inside.height() / 2, color);
          }
          case Shape::shade: {
            QLinearGradient dark(rect.topLeft(), rect.bottomLeft());
            QColor shade = color;
            shade.setAlphaF(0.6f);
            dark.setColorAt(0, Qt::transparent);
            dark.setColorAt(1, shade);
            return painter.fillRect(rect, dark);
          }
          case Shape::plate:
          case Shape::frame:
            return;
        }
      });
}

struct Cache {
  std::mutex mutex;
  std::unordered_map<std::string, Image> images;
};

template <class Make>
Image cached(const std::string& key, const Make& make) {
  Cache& cache = *base::shared<Cache>();
  {
    std::lock_guard lock(cache.mutex);
    if (const auto found = cache.images.find(key); found != cache.images.end()) {
      return found->second;
    }
  }
  const Image image = make();
  std::lock_guard lock(cache.mutex);
  return cache.images.emplace(key, image).first->second;
}

}  // namespace

Image namedPicture(const QString& name) {
  static const Recipes recipes = readRecipes();
  QString plain = name;
  if (plain.endsWith(".png")) plain.chop(4);
  if (plain.endsWith("@2x") || plain.endsWith("@3x")) plain.chop(3);
  const auto recipe = recipes.find(plain);
  if (recipe == recipes.end()) return {};
  return cached(plain.toStdString(), [&] { return drawn(*recipe); });
}

Image icon(const QString& name, double size, const QColor& color, double stroke) {
  const QString key = QString("%1|%2|%3|%4").arg(name).arg(size).arg(color.rgba()).arg(stroke);
  return cached(key.toStdString(), [&] {
    return drawImage({size, size}, Screen::main().scale(), false,
                     [&](QPainter& painter, const QRectF& rect) {
                       drawIcon(painter, rect, name, color, stroke, false);
                     });
  });
}

}  // namespace ui
