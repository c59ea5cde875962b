#pragma once

#include <QByteArray>
#include <QString>

#include "platform/foundation/text/Url.h"

/// Digests, hexadecimal text and compression. Hexadecimal text is lower case. Any thread.

QString md5Hash(const QByteArray& bytes);
QString sha1Hash(const QByteArray& bytes);
/// Of the text's UTF-8 form.
QString md5Hash(const QString& text);
QString sha1Hash(const QString& text);

// The same in other forms. Where the form does not matter, use those above.
inline QString MD5String(const QString& text) {
  return md5Hash(text);
}
/// Of the text up to its first NUL, as text and as bytes.
QString MD5(const QString& text);
QByteArray md5Data(const QString& text);
/// A decimal number that is the same in every run, so that it may name a file.
QString hashString(const QString& text);
inline QString hashString(const platform::Url& url) {
  return hashString(url.text());
}
/// 20 bytes; null for no bytes.
QByteArray SHAData(const QByteArray& bytes);
/// 20 bytes; null when the file cannot be read to its end.
QByteArray SHADataFromFilePath(const QString& path);
uint32_t phpHash(const QString& text);

/// Null for no bytes.
QString co_hexString(const QByteArray& bytes);
/// Blanks are skipped; the bytes end at the first pair that is not hexadecimal. Never null.
QByteArray hexStringToBinary(const QString& text);

/// Null when there is nothing to compress.
QByteArray compressGZip(const QByteArray& bytes);
/// Of a gzip stream, or of a zlib stream behind its length in four bytes. Null when damaged.
QByteArray decompressGZip(const QByteArray& packed);
/// A file that is not compressed is read as it is. Null when it cannot be read.
QByteArray initWithGZipFile(const QString& path);
/// Replaces the file in one step, or leaves it alone and returns false.
bool writeToGZipFile(const QByteArray& bytes, const QString& path);
