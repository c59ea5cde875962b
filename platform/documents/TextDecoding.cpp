#include "platform/documents/TextDecoding.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>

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

QList<const char*> encodings(Utf16 utf16) {
  if (utf16 == Utf16::no) return {"UTF-8", "GB18030", "GBK"};
  return {utf16 == Utf16::bigEndian ? "UTF-16BE" : "UTF-16LE"};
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
/// ones then, and what is Chinese has half-width katakana in Shift-JIS, and hardly hiragana.
std::optional<DecodedText> decodeAsNeighbour(const QByteArray& bytes, const QString& asChinese) {
  const auto count = [](const QString& text, QChar first, QChar last) {
    return std::ranges::count_if(text, [=](QChar unit) { return unit >= first && unit <= last; });
  };
  const auto foreign = count(asChinese, u'\x80', u'\uFFFF');
  if (count(asChinese, u'\uE000', u'\uF8FF') * 8 > foreign) return decodeAs("BIG5-HKSCS", bytes);
  const auto japanese = decodeAs("CP932", bytes);
  if (!japanese) return std::nullopt;
  const auto hiragana = count(japanese->text, u'\u3041', u'\u3093');
  const auto halfWidth = count(japanese->text, u'\uFF61', u'\uFF9F');
  return hiragana * 8 > foreign && hiragana > halfWidth + 2 ? japanese : std::nullopt;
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
    if (decoded && QByteArrayView(encoding).startsWith("GB")) {
      if (const auto neighbour = decodeAsNeighbour(bytes, decoded->text)) decoded = neighbour;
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
