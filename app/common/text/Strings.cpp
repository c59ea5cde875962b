#include "app/common/text/Strings.h"

#include <algorithm>

#include "platform/foundation/text/Text.h"
#include "platform/foundation/text/Url.h"

namespace {

int widthOf(QChar unit) {
  return unit.unicode() <= 0x7F ? 1 : 2;
}

bool isHorizontalSpace(QChar unit) {
  return unit == '\t' || unit.category() == QChar::Separator_Space;
}

bool isEmoji(QStringView character) {
  const char16_t first = character[0].unicode();
  if (character.size() >= 2) {
    if (!character[0].isHighSurrogate()) return character[1].unicode() == 0x20E3;
    const char32_t point = QChar::surrogateToUcs4(character[0], character[1]);
    return point >= 0x1D000 && point <= 0x1F77F;
  }
  constexpr std::pair<char16_t, char16_t> kRanges[] = {
      {0x2100, 0x27FF}, {0x2B05, 0x2B07}, {0x2934, 0x2935}, {0x3297, 0x3299},
      {0x00A9, 0x00A9}, {0x00AE, 0x00AE}, {0x303D, 0x303D}, {0x3030, 0x3030},
      {0x2B55, 0x2B55}, {0x2B1C, 0x2B1C}, {0x2B1B, 0x2B1B}, {0x2B50, 0x2B50}};
  return std::any_of(std::begin(kRanges), std::end(kRanges), [first](const auto& range) {
    return first >= range.first && first <= range.second;
  });
}

}  // namespace

QString trim(const QString& text) {
  const auto first = std::find_if_not(text.begin(), text.end(), isHorizontalSpace);
  const auto last = std::find_if_not(text.rbegin(), text.rend(), isHorizontalSpace).base();
  return first < last ? QString(first, last - first) : QString("");
}

int64_t getCharLength(const QString& text) {
  int64_t width = 0;
  for (const QChar unit : text) width += widthOf(unit);
  return width;
}

QString subStringByCharLen(const QString& text, int64_t maximum) {
  if (maximum == 0) return {};
  if (maximum < 0 || text.size() <= maximum / 2) return text;
  int64_t width = 0;
  qsizetype size = 0;
  // What fits has no more units than its width. Half a character is worse than none, but something
  // is better than nothing.
  constexpr int kLongestEmoji = 16;
  const QString beginning = text.left(maximum + kLongestEmoji);
  for (const QStringView each : platform::composedCharacters(beginning)) {
    width += getCharLength(each.toString());
    if (width > maximum && size > 0) break;
    size += each.size();
  }
  return text.left(size);
}

QString shortenedByCharLen(const QString& text, int64_t maximum) {
  const bool fits = subStringByCharLen(text, maximum).size() == text.size();
  return fits ? text : subStringByCharLen(text, maximum - 2) + u'…';
}

bool isContainsEmoji(const QString& text) {
  const auto characters = platform::composedCharacters(text);
  return std::any_of(characters.begin(), characters.end(), isEmoji);
}

QString encodingFileHandlePath(const QString& text) {
  const QString scheme = "file://";
  return platform::percentDecoded(text.startsWith(scheme) ? text.mid(scheme.size()) : text);
}

QString phassetIdString(const QString& localIdentifier) {
  return localIdentifier.section('/', 0, 0);
}
