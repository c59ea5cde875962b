#include "app/common/files/Coding.h"

#include "app/common/files/CloudDiskFileHandle.h"
#include "base/Bytes.h"
#include "base/Digest.h"
#include "base/Inflate.h"
#include "base/Text.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Convert.h"

using platform::viewOf;

namespace {

constexpr size_t kMostBytes = 1 << 30;
/// Deflate packs no tighter than this.
constexpr size_t kBestRatio = 1032;

QByteArray toBytes(const std::optional<std::string>& bytes) {
  return bytes ? QByteArray::fromStdString(*bytes) : QByteArray();
}

bool isGzip(const QByteArray& bytes) {
  return bytes.startsWith("\x1f\x8b");
}

/// The announced length is kept even when the stream holds less.
QByteArray decompressCounted(const QByteArray& packed) {
  base::ByteReader in(viewOf(packed));
  const auto length = in.read<uint32_t>();
  if (length >= kMostBytes || length > (in.left() + 1) * kBestRatio) return {};
  QByteArray bytes = toBytes(base::inflate(in.rest(), length, base::Packing::zlib));
  if (!bytes.isNull()) bytes.resize(length, '\0');
  return bytes;
}

}  // namespace

QString md5Hash(const QByteArray& bytes) {
  return QString::fromStdString(base::toHex(base::md5(viewOf(bytes))));
}
QString sha1Hash(const QByteArray& bytes) {
  return QString::fromStdString(base::toHex(base::sha1(viewOf(bytes))));
}
QString md5Hash(const QString& text) {
  return md5Hash(text.toUtf8());
}
QString sha1Hash(const QString& text) {
  return sha1Hash(text.toUtf8());
}

QString MD5(const QString& text) {
  return md5Hash(text.section(QChar(0), 0, 0));
}
QByteArray md5Data(const QString& text) {
  return hexStringToBinary(MD5(text));
}

QString hashString(const QString& text) {
  constexpr int kDigitsOf64Bits = 16;
  return QString::number(md5Hash(text).left(kDigitsOf64Bits).toULongLong(nullptr, 16));
}

QByteArray SHAData(const QByteArray& bytes) {
  return bytes.isEmpty() ? QByteArray() : QByteArray::fromStdString(base::sha1(viewOf(bytes)));
}

QByteArray SHADataFromFilePath(const QString& path) {
  QByteArray sha;
  const auto file = CloudDiskFileHandle::fileHandleForReadingAtPath(path);
  return file && file->calculateMD5(nullptr, &sha) ? sha : QByteArray();
}

uint32_t phpHash(const QString& text) {
  uint32_t hash = 0;
  for (const char byte : text.toUtf8()) {
    hash = hash * 33 + static_cast<uint32_t>(static_cast<signed char>(byte));
  }
  return hash;
}

QString co_hexString(const QByteArray& bytes) {
  return bytes.isEmpty() ? QString() : QString::fromLatin1(bytes.toHex());
}

QByteArray hexStringToBinary(const QString& text) {
  const std::string digits = QString(text).remove(' ').toStdString();
  QByteArray bytes("");
  for (size_t at = 0; at + 1 < digits.size(); at += 2) {
    const auto byte = base::fromHex(std::string_view(digits).substr(at, 2));
    if (!byte) break;
    bytes += byte->front();
  }
  return bytes;
}

QByteArray compressGZip(const QByteArray& bytes) {
  if (bytes.isEmpty()) return {};
  return QByteArray::fromStdString(base::deflate(viewOf(bytes), base::Packing::gzip, 9));
}

QByteArray decompressGZip(const QByteArray& packed) {
  if (packed.isEmpty()) return {};
  if (packed.size() >= 4 && !isGzip(packed)) return decompressCounted(packed);
  return toBytes(base::inflate(viewOf(packed), kMostBytes, base::Packing::gzip));
}

QByteArray initWithGZipFile(const QString& path) {
  const auto content = platform::files::read(path);
  if (!content) return {};
  return isGzip(*content) ? decompressGZip(*content) : *content;
}

bool writeToGZipFile(const QByteArray& bytes, const QString& path) {
  const std::string packed = base::deflate(viewOf(bytes), base::Packing::gzip, 9);
  return platform::files::replace(path, QByteArray::fromStdString(packed));
}
