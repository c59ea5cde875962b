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

QString withNarrowApostrophes(QString text) {
  constexpr char16_t kFirstChinese = 0x2E80;
  for (qsizetype i = text.indexOf(u'’', 1); i > 0; i = text.indexOf(u'’', i + 1)) {
    const QChar before = std::as_const(text)[i - 1];
    if (before.isLetter() && before < kFirstChinese) text[i] = QChar(0x02BC);
  }
  return text;
}

QSizeF measure(const QString& text, const QFont& font, double width, int lines) {
  TextBlock block;
  block.setRuns({{text, font, Qt::black}});
  block.setLines(lines);
  return block.size(width);
}

}  // namespace ui
