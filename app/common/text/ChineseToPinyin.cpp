#include "app/common/text/ChineseToPinyin.h"

#include <algorithm>

#include "app/common/text/PinyinTables.h"
#include "platform/foundation/text/Text.h"

namespace {

using namespace pinyin_tables;

constexpr int kLastOfLevel1 = 5589;
constexpr int kFirstOfLevel2 = 5601;
constexpr char16_t kFirstHan = 0x4E00;
constexpr char16_t kLastHan = 0x9FA5;
constexpr uint8_t kBeforeFirstRow = 0xA0;

const char* FindLetter(int code) {
  if (code >= kLevel1[0].firstCode && code <= kLastOfLevel1) {
    return std::prev(std::ranges::upper_bound(kLevel1, code, {}, &Run::firstCode))->syllable;
  }
  const int place = code - kFirstOfLevel2;
  return place >= 0 && place < std::ssize(kLevel2) ? kLevel2[place] : "";
}

const char* syllableOf(QChar character) {
  const QByteArray bytes = platform::toGb18030(character);
  if (bytes.size() != 2) return "";
  const int row = static_cast<uint8_t>(bytes[0]) - kBeforeFirstRow;
  const int cell = static_cast<uint8_t>(bytes[1]) - kBeforeFirstRow;
  return row > 0 && cell > 0 ? FindLetter(row * 100 + cell) : "";
}

bool isHan(QChar character) {
  return character.unicode() >= kFirstHan && character.unicode() <= kLastHan;
}

bool isAscii(QChar character) {
  return character.unicode() < 0x80;
}

}  // namespace

QString ChineseToPinyin::pinyinFromChiniseString(const QString& text) {
  if (text.isEmpty()) return {};
  QString letters = "";
  for (const QChar character : text) {
    if (isAscii(character)) letters += character.toUpper();
    if (isHan(character)) letters += QLatin1String(syllableOf(character));
  }
  return letters;
}

char ChineseToPinyin::sortSectionTitle(const QString& text) {
  if (text.isEmpty()) return '#';
  QChar first = text.front();
  if (isHan(first)) first = QLatin1Char(firstLetterArray[first.unicode() - kFirstHan]);
  return isAscii(first) && first.isLetter() ? first.toUpper().toLatin1() : '#';
}

QString sortedPinyin(const QString& text) {
  const QString letters = pinyin(text);
  if (letters.isEmpty()) return text;
  return text.front().toUpper() == letters.front() ? "0" + letters : letters;
}
