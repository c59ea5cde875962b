#include "platform/text/TextDecoding.h"

#include <iconv.h>
#include <unicode/ucsdet.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <span>
#include <vector>

namespace platform {
namespace {

constexpr const char* kUtf16 = Q_BYTE_ORDER == Q_BIG_ENDIAN ? "UTF-16BE" : "UTF-16LE";

/// At most so many bytes that are no character become U+FFFD.
std::optional<DecodedText> decodeAs(const char* encoding, const QByteArray& bytes,
                                    qsizetype mostDamaged = 0) {
  const iconv_t converter = iconv_open(kUtf16, encoding);
  if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
  QString text(bytes.size(), Qt::Uninitialized);  // no character has more units than bytes
  char* in = const_cast<char*>(bytes.constData());
  char* out = reinterpret_cast<char*>(text.data());
  auto inLeft = static_cast<size_t>(bytes.size());
  size_t outLeft = inLeft * sizeof(QChar);
  const size_t unit = QByteArrayView(encoding).startsWith("UTF-16") ? 2 : 1;
  while (iconv(converter, &in, &inLeft, &out, &outLeft) == static_cast<size_t>(-1) &&
         errno != EINVAL) {
    if (errno != EILSEQ || mostDamaged-- == 0) {
      iconv_close(converter);
      return std::nullopt;
    }
    in += unit;
    inLeft -= unit;
    *reinterpret_cast<QChar*>(out) = QChar::ReplacementCharacter;
    out += sizeof(QChar);
    outLeft -= sizeof(QChar);
  }
  iconv_close(converter);
  text.chop(static_cast<qsizetype>(outLeft / sizeof(QChar)));
  return DecodedText{text, bytes.size() - static_cast<qsizetype>(inLeft)};
}

std::vector<const char*> encodings(Utf16 utf16) {
  if (utf16 == Utf16::no) return {"UTF-8", "GB18030", "GBK"};
  return {utf16 == Utf16::bigEndian ? "UTF-16BE" : "UTF-16LE"};
}

bool isForeign(char byte) {
  return static_cast<uint8_t>(byte) > 0x7F;
}

/// With damaged places, too.
bool isUtf8(const QByteArray& bytes) {
  const QString text = decodeAs("UTF-8", bytes, bytes.size()).value_or(DecodedText()).text;
  const auto foreign = std::ranges::count_if(text, [](QChar unit) { return unit > u'\x7F'; });
  return foreign > 2 * text.count(QChar::ReplacementCharacter);
}

/// The symbols and the common characters of GB 2312 have pairs of these bytes. Cyrillic letters
/// make few of them, and a letter with an accent none before a plain one.
bool isChinese(const QByteArray& bytes) {
  int pairs = 0;
  int common = 0;
  for (qsizetype at = 0; at + 1 < bytes.size(); ++at) {
    if (!isForeign(bytes[at])) continue;
    const auto lead = static_cast<uint8_t>(bytes[at]);
    const auto trail = static_cast<uint8_t>(bytes[++at]);
    ++pairs;
    common += trail > 0xA0 && ((lead > 0xA0 && lead < 0xAA) || (lead > 0xAF && lead < 0xD8));
  }
  return common * 2 > pairs;
}

/// By the names that ICU has for them and their subsets.
constexpr std::pair<const char*, const char*> kWindowsEncodings[] = {
    {"ISO-8859-1", "CP1252"},   {"windows-1252", "CP1252"}, {"ISO-8859-2", "CP1250"},
    {"windows-1250", "CP1250"}, {"ISO-8859-9", "CP1254"},   {"windows-1254", "CP1254"},
    {"ISO-8859-7", "CP1253"},   {"windows-1253", "CP1253"}, {"windows-1251", "CP1251"},
};

/// Letters with an accent stand alone among plain ones, which are as many, or are doubled, as in
/// "Hyvää". The last byte may be half a character.
bool hasAccents(const QByteArray& bytes) {
  int foreign = 0;
  int accents = 0;
  for (qsizetype at = 0; at + 1 < bytes.size(); ++at) {
    const char letter = bytes[at];
    if (!isForeign(letter)) continue;
    ++foreign;
    const auto fits = [&](char next) { return !isForeign(next) || next == letter; };
    const bool isAlone = fits(bytes[at + 1]) && (at == 0 || fits(bytes[at - 1]));
    accents += isAlone && static_cast<uint8_t>(letter) >= 0xC0;
  }
  return 2 * accents > foreign && 2 * foreign <= bytes.size();
}

/// Of a Western or Cyrillic Windows program, where the letters speak for one of its languages with
/// more than this confidence; null where they don't, or rather for an Asian one.
const char* windowsEncoding(const QByteArray& bytes, int confidence) {
  const auto firstForeign = std::find_if(bytes.begin(), bytes.end(), isForeign);
  // Half a character at the end of a piece says nothing.
  if (bytes.end() - firstForeign < 2 || bytes.contains('\0') || isUtf8(bytes)) return nullptr;
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<UCharsetDetector, decltype(&ucsdet_close)> detector(ucsdet_open(&status),
                                                                            &ucsdet_close);
  // It judges the first kilobytes, which may be plain.
  const QByteArray telling = bytes.mid(bytes.lastIndexOf('\n', firstForeign - bytes.begin()) + 1);
  ucsdet_setText(detector.get(), telling.constData(), static_cast<int32_t>(telling.size()),
                 &status);
  int count = 0;
  const UCharsetMatch** const matches = ucsdet_detectAll(detector.get(), &count, &status);
  for (const UCharsetMatch* match : std::span(matches, count)) {
    const QByteArrayView language = ucsdet_getLanguage(match, &status);
    const bool isAsian = language == "zh" || language == "ja" || language == "ko";
    if (isAsian || ucsdet_getConfidence(match, &status) <= confidence) break;
    const QByteArrayView name = ucsdet_getName(match, &status);
    for (const auto& [detected, encoding] : kWindowsEncodings) {
      if (name == detected) return encoding;
    }
  }
  return hasAccents(bytes) ? "CP1252" : nullptr;
}

/// Old books and logs have a few bytes that are no character, files of other kinds many.
std::optional<DecodedText> decodeDamaged(const QByteArray& bytes, Utf16 utf16) {
  if (utf16 == Utf16::no && bytes.contains('\0')) return std::nullopt;
  std::optional<DecodedText> best;
  qsizetype least = bytes.size() / 100;
  for (const char* encoding : encodings(utf16)) {
    const auto decoded = decodeAs(encoding, bytes, least);
    if (!decoded) continue;
    best = decoded;
    least = decoded->text.count(QChar::ReplacementCharacter) - 1;
  }
  return best;
}

/// Big5 and Shift-JIS are valid GB 18030, too. But a third of the characters of Big5 are private
/// ones then, and what is Chinese has half-width katakana in Shift-JIS, and hardly other kana.
std::optional<DecodedText> decodeAsNeighbour(const QByteArray& bytes, const QString& asChinese) {
  const auto count = [](const QString& text, QChar first, QChar last) {
    return std::ranges::count_if(text, [=](QChar unit) { return unit >= first && unit <= last; });
  };
  const auto foreign = count(asChinese, u'\x80', u'\uFFFF');
  if (count(asChinese, u'\uE000', u'\uF8FF') * 8 > foreign) return decodeAs("BIG5-HKSCS", bytes);
  const auto japanese = decodeAs("CP932", bytes);
  if (!japanese) return std::nullopt;
  const auto kana = count(japanese->text, u'\u3041', u'\u30F6');
  const auto halfWidth = count(japanese->text, u'\uFF61', u'\uFF9F');
  return kana * 8 > foreign && kana > halfWidth + 2 ? japanese : std::nullopt;
}

/// What the bytes are rather than Chinese in one of its own encodings, or else none of them.
std::optional<DecodedText> decodeAsForeign(const QByteArray& bytes,
                                           const std::optional<DecodedText>& asChinese) {
  constexpr int kGuess = 10;
  if (!asChinese) {
    const char* const western = windowsEncoding(bytes, 0);
    return western ? decodeAs(western, bytes) : std::nullopt;
  }
  const auto neighbour = decodeAsNeighbour(bytes, asChinese->text);
  // In Western words most letters are plain.
  const auto foreign = std::ranges::count_if(bytes, isForeign);
  const bool isDense = 2 * foreign >= bytes.size() - bytes.count(' ');
  if ((neighbour && isDense) || isChinese(bytes)) return neighbour;
  const char* const western = windowsEncoding(bytes, kGuess);
  return western ? decodeAs(western, bytes) : neighbour;
}

}  // namespace

Utf16 utf16Of(const QByteArray& start) {
  if (start.startsWith("\xFF\xFE")) return Utf16::littleEndian;
  return start.startsWith("\xFE\xFF") ? Utf16::bigEndian : Utf16::no;
}

std::optional<DecodedText> decodeText(const QByteArray& bytes, Utf16 utf16) {
  std::optional<DecodedText> best;
  for (const char* encoding : encodings(utf16)) {
    auto decoded = decodeAs(encoding, bytes);
    if (QByteArrayView(encoding).startsWith("GB")) {
      if (const auto foreign = decodeAsForeign(bytes, decoded)) decoded = foreign;
    }
    if (decoded && (!best || decoded->bytesUsed > best->bytesUsed)) best = decoded;
    // ASCII followed by half a character does not tell the encoding.
    if (best && (best->bytesUsed == bytes.size() || best->text.size() < best->bytesUsed)) break;
  }
  if (!best) best = decodeDamaged(bytes, utf16);
  if (!best) return std::nullopt;
  if (best->text.startsWith(QChar::ByteOrderMark)) best->text.remove(0, 1);
  best->text.replace("\r\n", "\n").replace('\r', '\n');
  return best;
}

DecodedText decodePiece(const QByteArray& ahead, qsizetype most, Utf16 utf16) {
  const bool isLast = ahead.size() <= most;
  // Only in UTF-16 can a line feed be part of another character.
  const bool findsLines = !isLast && utf16 == Utf16::no;
  const qsizetype lineEnd = findsLines ? ahead.lastIndexOf('\n', most - 1) + 1 : 0;
  const QByteArray piece = ahead.left(lineEnd > most / 2 ? lineEnd : most);
  DecodedText decoded = decodeText(piece, utf16).value_or(DecodedText());
  if (isLast || decoded.text.isEmpty()) decoded.bytesUsed = piece.size();
  return decoded;
}

}  // namespace platform
