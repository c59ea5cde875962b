#include "service/content/Thumbnail.h"

#include <QBuffer>
#include <QImageReader>

#include "service/content/VideoFrame.h"

namespace service {

namespace {

QImage readPicture(const std::filesystem::path& file, int side) {
  QImageReader reader(QString::fromStdString(file.string()));
  reader.setDecideFormatFromContent(true);
  reader.setAutoTransform(true);
  // Lets the decoder skip what nobody will see.
  if (const QSize full = reader.size(); full.width() > 2 * side && full.height() > 2 * side) {
    reader.setScaledSize(full.scaled(2 * side, 2 * side, Qt::KeepAspectRatioByExpanding));
  }
  return reader.read();
}

}  // namespace

std::optional<std::string> makeThumbnail(const std::filesystem::path& file, int side) {
  QImage image = readPicture(file, side);
  if (image.isNull()) image = videoFrame(file);
  if (image.isNull()) return std::nullopt;
  if (image.width() > side || image.height() > side) {
    image = image.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
  }
  QByteArray jpeg;
  QBuffer buffer(&jpeg);
  buffer.open(QIODevice::WriteOnly);
  if (!image.convertToFormat(QImage::Format_RGB32).save(&buffer, "JPEG", 85)) return std::nullopt;
  return jpeg.toStdString();
}

}  // namespace service
