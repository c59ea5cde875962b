#include "service/content/Thumbnail.h"

#include <QBuffer>

#include "platform/media/Pictures.h"
#include "platform/media/Videos.h"

namespace service {

std::optional<std::string> makeThumbnail(const std::filesystem::path& file, int side) {
  const QString path = QString::fromStdString(file.string());
  const platform::media::Target square{.pixels = {side, side}};
  QImage image = platform::media::readPicture(path, square);
  if (image.isNull()) image = platform::media::firstFrame(path, square);
  if (image.isNull()) return std::nullopt;
  QByteArray jpeg;
  QBuffer buffer(&jpeg);
  buffer.open(QIODevice::WriteOnly);
  if (!image.convertToFormat(QImage::Format_RGB32).save(&buffer, "JPEG", 85)) return std::nullopt;
  return jpeg.toStdString();
}

}  // namespace service
