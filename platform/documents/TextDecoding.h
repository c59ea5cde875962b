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

/// Tries UTF-8, then GB 18030 (which holds GB 2312), then GBK; nullopt when the bytes are none of
/// them. Any thread.
std::optional<DecodedText> decodeText(const QByteArray& bytes);

/// The next piece of a longer text, of at most `most` bytes and if possible of whole lines. Give
/// one byte more than that, unless the text ends. Bytes that are no text are used up and give none.
DecodedText decodePiece(const QByteArray& ahead, qsizetype most);

}  // namespace platform
