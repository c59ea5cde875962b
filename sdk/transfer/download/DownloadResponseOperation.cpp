#include "sdk/transfer/download/DownloadResponseOperation.h"

#include <QBuffer>
#include <QFile>
#include <QImage>
#include <typeinfo>

#include "base/Digest.h"
#include "platform/foundation/files/Files.h"
#include "platform/media/Pictures.h"
#include "sdk/transfer/download/DownloadErrors.h"

namespace {

/// What a network puts in the place of a file is smaller, and may be gone a minute later.
constexpr int64_t kLargestPage = 1 << 20;
const QString kNotDecoded = QStringLiteral("Failed to decode image");

bool isBytes(const QVariant& value) {
  return value.typeId() == QMetaType::QByteArray;
}
bool isPath(const QVariant& value) {
  return value.typeId() == QMetaType::QString;
}
bool isImage(const QVariant& value) {
  return value.typeId() == QMetaType::QImage;
}

QByteArray startOf(const QVariant& value) {
  if (!isPath(value)) return value.toByteArray();
  QFile file(value.toString());
  return file.open(QIODevice::ReadOnly) ? file.read(16) : QByteArray();
}

/// Of bytes or a file.
QImage decode(const QVariant& value) {
  return isBytes(value) ? platform::media::decodePicture(value.toByteArray())
                        : platform::media::readPicture(value.toString());
}

QByteArray jpegOf(const QImage& image) {
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  image.save(&buffer, "JPEG", 95);
  return bytes;
}

}  // namespace

DownloadResult DownloadResponseOperation::processRequest(const DownloadRequestOperation& request,
                                                         const QVariant& response) const {
  return process(request, decoration_ ? decoration_->processRequest(request, response)
                                      : DownloadResult{response, {}});
}

bool DownloadResponseOperation::readsFile(const DownloadRequestOperation& request) const {
  return needsContent(request) || (decoration_ && decoration_->readsFile(request));
}

bool DownloadResponseOperation::isLike(const DownloadResponseOperation& other) const {
  if (typeid(*this) != typeid(other) || !decoration_ != !other.decoration_) return false;
  return !decoration_ || decoration_->isLike(*other.decoration_);
}

DownloadResult CacheResponseOperation::process(const DownloadRequestOperation& request,
                                               DownloadResult result) const {
  const QString& key = request.key();
  DownloadKeyCache& cache = downloadKeyCache();
  bool stored = true;
  if (isPath(result.value)) {
    stored = key.isNull() || cache.cacheFile(result.value.toString(), key);
    result.value = key.isNull() || !stored ? QVariant() : cache.cacheFile(key);
  } else if (!key.isNull() && isImage(result.value)) {
    stored = cache.cacheData(jpegOf(result.value.value<QImage>()), key);
  } else if (!key.isNull() && isBytes(result.value)) {
    stored = cache.cacheData(result.value.toByteArray(), key);
  }
  if (!stored && !result.error) {
    result.error =
        downloadError(kDownloadNotStored, QStringLiteral("the finished file cannot be kept"));
  }
  return result;
}

bool ContentCheckResponseOperation::needsContent(const DownloadRequestOperation& request) const {
  return !sha1_.isEmpty() && request.sha1().isEmpty();
}

DownloadResult ContentCheckResponseOperation::process(const DownloadRequestOperation& request,
                                                      DownloadResult result) const {
  const bool fits = size_ == 0 || request.fileSize() == size_;
  if (sha1_.isEmpty() ? fits : request.sha1() == sha1_) return result;
  const QString path = result.value.toString();
  const auto digests = needsContent(request) ? base::digestFile(path.toStdString()) : std::nullopt;
  if (digests && digests->sha1 == sha1_.toStdString()) return result;
  platform::files::remove(path);
  return {{}, otherContent(request.fileSize() <= std::max(size_, kLargestPage))};
}

DownloadResult ImageDecodeResponseOperation::process(const DownloadRequestOperation&,
                                                     DownloadResult result) const {
  if (isImage(result.value)) return result;
  if (!isBytes(result.value) && !isPath(result.value)) {
    return {{}, downloadError(kDownloadUnknownClass, QStringLiteral("Unknow class"), kNotDecoded)};
  }
  const QImage image = decode(result.value);
  if (!image.isNull()) return {image, {}};
  return {{}, downloadError(kDownloadNotDecoded, QStringLiteral("Return nil"), kNotDecoded)};
}

DownloadResult WebpDecodeResponseOperation::process(const DownloadRequestOperation&,
                                                    DownloadResult result) const {
  if (platform::media::pictureExtension(startOf(result.value)) != "webp") return result;
  const QImage image = decode(result.value);
  if (image.isNull()) return result;
  if (isPath(result.value)) platform::files::remove(result.value.toString());
  return {image, result.error};
}
