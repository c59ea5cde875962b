#include "platform/ui/view/Fonts.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/view/Label.h"

namespace ui {
namespace {

QFont font(double size, QFont::Weight weight) {
  QFont font;
  // Named, or another font of the desk may bring its black and white emojis.
  font.setFamilies({QStringLiteral("Noto Sans CJK SC"), QStringLiteral("Noto Color Emoji")});
  font.setPixelSize(std::max(1, static_cast<int>(std::lround(size))));
  font.setWeight(weight);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

}  // namespace

QFont systemFont(double size) {
  return font(size, QFont::Normal);
}
QFont boldFont(double size) {
  return font(size, QFont::Bold);
}
QFont mediumFont(double size) {
  return font(size, QFont::Medium);
}
QFont lightFont(double size) {
  return font(size, QFont::Light);
}
QFont namedFont(const QString& family, double size) {
  QFont named = systemFont(size);
  named.setFamilies(QStringList(family) + named.families());
  return named;
}

double lineHeight(const QFont& font) {
  return upToHalfPoint(font.pixelSize() * 1.3);
}

double upToHalfPoint(double value) {
  return std::ceil(value * 2 - 0.01) / 2;
}

QSizeF measure(const QString& text, const QFont& font, double width, int lines) {
  TextBlock block;
  block.setRuns({{text, font, Qt::black}});
  block.setLines(lines);
  return block.size(width);
}

}  // namespace ui
