#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace platform {

struct DecodedText {
  /// Lines end in "\n"; without a byte order mark.
  QString text;
  /// Fewer than were given when they end in the middle of a character.
  qsizetype bytesUsed = 0;
};

/// UTF-16 is known only by the byte order mark that a file begins with.
enum class Utf16 { no, littleEndian, bigEndian };
Utf16 utf16Of(const QByteArray& start);

/// Else tries UTF-8, then GB 18030 (which holds GB 2312), Big5, Shift-JIS or the encodings of
/// Western and Cyrillic Windows programs, then GBK; nullopt when the bytes are none of them. Where
/// a few are damaged, the text has U+FFFD. Any thread.
std::optional<DecodedText> decodeText(const QByteArray& bytes, Utf16 utf16 = Utf16::no);

/// The next piece of a longer text, of at most `most` bytes, an even number, and if possible of
/// whole lines. Give one byte more than that, unless the text ends. Bytes that are no text are used
/// up and give none.
DecodedText decodePiece(const QByteArray& ahead, qsizetype most, Utf16 utf16 = Utf16::no);

}  // namespace platform
