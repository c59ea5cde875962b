#include "platform/documents/TextDecoding.h"

#include <iconv.h>

#include <cerrno>

namespace platform {
namespace {

constexpr const char* kUtf16 = Q_BYTE_ORDER == Q_BIG_ENDIAN ? "UTF-16BE" : "UTF-16LE";

std::optional<DecodedText> decodeAs(const char* encoding, const QByteArray& bytes) {
  const iconv_t converter = iconv_open(kUtf16, encoding);
  if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
  QString text(bytes.size(), Qt::Uninitialized);  // no character has more units than bytes
  char* in = const_cast<char*>(bytes.constData());
  char* out = reinterpret_cast<char*>(text.data());
  auto inLeft = static_cast<size_t>(bytes.size());
  size_t outLeft = inLeft * sizeof(QChar);
  const bool stopped = iconv(converter, &in, &inLeft, &out, &outLeft) == static_cast<size_t>(-1);
  const bool isInvalid = stopped && errno != EINVAL;
  iconv_close(converter);
  if (isInvalid) return std::nullopt;
  text.chop(static_cast<qsizetype>(outLeft / sizeof(QChar)));
  return DecodedText{text, bytes.size() - static_cast<qsizetype>(inLeft)};
}

}  // namespace

std::optional<DecodedText> decodeText(const QByteArray& bytes) {
  std::optional<DecodedText> best;
  for (const char* encoding : {"UTF-8", "GB18030", "GBK"}) {
    const auto decoded = decodeAs(encoding, bytes);
    if (decoded && (!best || decoded->bytesUsed > best->bytesUsed)) best = decoded;
    // ASCII followed by half a character does not tell the encoding.
    if (best && (best->bytesUsed == bytes.size() || best->text.size() < best->bytesUsed)) break;
  }
  if (!best) return std::nullopt;
  if (best->text.startsWith(QChar::ByteOrderMark)) best->text.remove(0, 1);
  best->text.replace("\r\n", "\n").replace('\r', '\n');
  return best;
}

DecodedText decodePiece(const QByteArray& ahead, qsizetype most) {
  const bool isLast = ahead.size() <= most;
  // In none of the encodings is a line feed part of another character.
  const qsizetype lineEnd = isLast ? 0 : ahead.lastIndexOf('\n', most - 1) + 1;
  const QByteArray piece = ahead.left(lineEnd > most / 2 ? lineEnd : most);
  DecodedText decoded = decodeText(piece).value_or(DecodedText());
  if (isLast || decoded.text.isEmpty()) decoded.bytesUsed = piece.size();
  return decoded;
}

}  // namespace platform
