#include "service/mediareader/Thumbnail.h"

#include <QBuffer>
#include <QPainter>

#include "platform/media/Pictures.h"
#include "platform/media/Videos.h"

namespace service {
namespace {

/// JPEG knows no transparency, and what is drawn on none is as a rule meant for paper.
QImage onWhite(const QImage& image) {
  QImage paper(image.size(), QImage::Format_RGB32);
  paper.fill(Qt::white);
  QPainter(&paper).drawImage(0, 0, image);
  return paper;
}

}  // namespace

std::optional<std::string> makeThumbnail(const std::filesystem::path& file, int side) {
  const QString path = QString::fromStdString(file.string());
  QImage image = platform::media::readPicture(path, platform::media::readableTarget(path, side));
  if (image.isNull()) image = platform::media::firstFrame(path, {{side, side}});
  if (image.isNull()) return std::nullopt;
  QByteArray jpeg;
  QBuffer buffer(&jpeg);
  buffer.open(QIODevice::WriteOnly);
  if (!onWhite(image).save(&buffer, "JPEG", 85)) return std::nullopt;
  return jpeg.toStdString();
}

}  // namespace service
