#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

#include "platform/foundation/text/Convert.h"

/// The cipher, digest, text forms and random fillers of the login SDK. Any thread.

constexpr qsizetype kAuthexKeySize = 16;

using platform::bytesOf;
using platform::viewOf;

/// Chained TEA under the first 16 bytes of the key. Empty for a shorter key.
QByteArray AuthexUlvoEncrypt(const QByteArray& plain, const QByteArray& key);
/// None for another key, damaged bytes, or more than `room` bytes of plain text.
std::optional<QByteArray> AuthexUlvoDecrypt(const QByteArray& cipher, const QByteArray& key,
                                            qsizetype room = 1 << 30);

QByteArray AuthexMd5HashBuffer(const QByteArray& bytes);

/// Pairs of digits of either case, up to the first that is none.
QByteArray AuthexHexRead(const QByteArray& text);
/// Upper case, no separators.
QString DumpHex(const QByteArray& bytes);
/// For the log: 16 bytes a line behind their offset. Not for secrets.
QString DumpPackage(const QByteArray& bytes);

QByteArray authex_base64_encode(const QByteArray& bytes);
/// The form for links: "*" and "-" end the alphabet, "_" pads.
QByteArray authex_base64_encode_url(const QByteArray& bytes);
/// Reads a blank as "*" and skips what is not in the alphabet. None for a misplaced pad.
std::optional<QByteArray> authex_base64_decode_url(const QByteArray& text);

/// Bytes of any value. Empty when the random source fails, and so is a password.
QByteArray AuthexRandStr(qsizetype size);
/// Letters and digits.
QByteArray AuthexRandPasswd(qsizetype size);
QByteArray AuthexRandIntStr(qsizetype size);
