#include "platform/media/Pictures.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <algorithm>
#include <cmath>

#include "platform/media/Exif.h"
#include "platform/media/HeifFile.h"
#include "platform/media/RawPicture.h"

namespace platform::media {
namespace {

constexpr int kSignatureBytes = 12;
/// The tags fill at most one segment of 64 KiB, and few segments come before it.
constexpr int kExifSearchBytes = 96 * 1024;
const QByteArray kExifStart("Exif\0\0", 6);

/// A JPEG file is decoded at an eighth of its size if need be. But a progressive one takes up to
/// six bytes for each pixel even so.
int64_t mostPixels(const QString& format) {
  return format == "jpg" ? 2 * kMaxPixels : kMaxPixels;
}

int64_t pixelsIn(QSize size) {
  return int64_t{size.width()} * size.height();
}

bool swapsSides(const QImageReader& reader) {
  return reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
}

QSize uprightSize(const QImageReader& reader) {
  return swapsSides(reader) ? reader.size().transposed() : reader.size();
}

/// Qt's own limit would refuse the panoramas and long screenshots that kMaxPixels allows.
void raiseQtLimit() {
  constexpr int64_t kMegabyte = 1 << 20;
  [[maybe_unused]] static const bool raised = [] {
    QImageReader::setAllocationLimit(static_cast<int>(kMaxPixels * sizeof(QRgb) / kMegabyte));
    return true;
  }();
}

QImage decodeWithQt(QIODevice& device, const QString& format, const Target& target) {
  raiseQtLimit();
  QImageReader reader(&device, format.toLatin1());
  reader.setAutoDetectImageFormat(false);
  reader.setAutoTransform(true);
  const QSize full = uprightSize(reader);
  if (full.isEmpty() || pixelsIn(full) > mostPixels(format)) return {};
  const QSize wanted = target.sizeFor(full);
  if (wanted != full) reader.setScaledSize(swapsSides(reader) ? wanted.transposed() : wanted);
  return reader.read();
}

/// Cameras' own formats begin like a TIFF file, which has no head of its own for these facts.
MediaFacts rawFacts(QFile& file) {
  MediaFacts facts = readExif(kExifStart + file.peek(kExifSearchBytes));
  facts.pixelSize = rawPictureSize(file);
  return facts;
}

bool isHeif(const QString& format) {
  return format == "heic" || format == "avif";
}

QImage decodeHeif(const std::optional<HeifFile>& file, const Target& target) {
  return file ? target.shrink(file->decode(target.sizeFor(file->size()))) : QImage();
}

}  // namespace

QSize Target::sizeFor(QSize full) const {
  if (pixels.isEmpty() || full.isEmpty()) return full;
  return full.scaled(pixels, fill ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio)
      .boundedTo(full)
      .expandedTo({1, 1});
}

QImage Target::shrink(const QImage& image) const {
  if (image.isNull()) return {};
  return image.scaled(sizeFor(image.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

Target readableTarget(const QString& path, int side) {
  constexpr double kLong = 2;
  constexpr double kLongest = 50;  // beyond, neither JPEG nor a painter takes the length
  const auto facts = probePicture(path);
  const QSize full = facts ? facts->pixelSize : QSize();
  if (full.isEmpty()) return {{side, side}};
  const double shape = static_cast<double>(std::max(full.width(), full.height())) /
                       std::min(full.width(), full.height());
  const double longest = shape > kLong ? side * std::sqrt(std::min(shape, kLongest)) : side;
  return {QSizeF(longest, longest).toSize()};
}

QString pictureExtension(const QByteArray& start) {
  if (start.startsWith("\xFF\xD8\xFF")) return "jpg";
  if (start.startsWith("\x89PNG")) return "png";
  if (start.startsWith("GIF8")) return "gif";
  if (start.startsWith("BM")) return "bmp";
  if (start.startsWith("RIFF") && start.mid(8, 4) == "WEBP") return "webp";
  if (start.startsWith(QByteArray("II*\0", 4)) || start.startsWith(QByteArray("MM\0*", 4))) {
    return "tif";
  }
  if (HeifFile::recognises(start)) return start.mid(8, 4) == "avif" ? "avif" : "heic";
  return {};
}

std::optional<MediaFacts> probePicture(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return std::nullopt;
  const QString format = pictureExtension(file.peek(kSignatureBytes));
  if (format.isEmpty()) return std::nullopt;
  if (isHeif(format)) {
    const auto heif = HeifFile::open(path);
    return heif && !heif->size().isEmpty() ? std::optional(heif->facts()) : std::nullopt;
  }
  if (format == "tif") {
    const MediaFacts facts = rawFacts(file);
    if (!facts.pixelSize.isEmpty()) return facts;
    file.seek(0);
  }
  MediaFacts facts = format == "jpg" ? readExif(file.peek(kExifSearchBytes)) : MediaFacts();
  QImageReader reader(&file, format.toLatin1());
  reader.setAutoDetectImageFormat(false);
  facts.pixelSize = uprightSize(reader);
  return facts.pixelSize.isEmpty() ? std::nullopt : std::optional(facts);
}

Shot probeShot(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return {};
  const QString format = pictureExtension(file.peek(kSignatureBytes));
  if (format == "jpg") return shotOf(file.peek(kExifSearchBytes));
  if (format == "tif") return shotOf(kExifStart + file.peek(kExifSearchBytes));
  const auto heif = isHeif(format) ? HeifFile::open(path) : std::nullopt;
  return heif ? shotOf(heif->exif()) : Shot();
}

QImage readPicture(const QString& path, const Target& target) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return {};
  const QString format = pictureExtension(file.peek(kSignatureBytes));
  if (format.isEmpty()) return {};
  if (isHeif(format)) return decodeHeif(HeifFile::open(path), target);
  return decodeWithQt(file, format, target);
}

bool isTooLarge(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return false;
  const auto facts = probePicture(path);
  return facts &&
         pixelsIn(facts->pixelSize) > mostPixels(pictureExtension(file.peek(kSignatureBytes)));
}

QImage decodePicture(const QByteArray& bytes, const Target& target) {
  const QString format = pictureExtension(bytes);
  if (format.isEmpty()) return {};
  if (isHeif(format)) return decodeHeif(HeifFile::fromBytes(bytes), target);
  QBuffer buffer;
  buffer.setData(bytes);
  if (!buffer.open(QIODevice::ReadOnly)) return {};
  return decodeWithQt(buffer, format, target);
}

}  // namespace platform::media
