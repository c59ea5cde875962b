#include <QPainter>

#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

/// Dark letters lie on it.
QImage welcomePicture() {
  QImage image(1125, 132, QImage::Format_RGB32);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  QLinearGradient sky({}, image.rect().topRight());
  sky.setStops({{0, QColor(255, 245, 202)}, {1, QColor(255, 221, 166)}});
  painter.fillRect(image.rect(), sky);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(255, 255, 255, 90));
  for (const int radius : {60, 110, 170}) painter.drawEllipse({1010, 150}, radius, radius);
  return image;
}

/// An exclamation mark on a disc.
QImage fullDiskSign() {
  QImage image(63, 45, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(242, 85, 61));
  painter.drawEllipse(9, 0, 45, 45);
  painter.setBrush(Qt::white);
  painter.drawRoundedRect(29, 10, 5, 16, 2, 2);
  painter.drawEllipse(29, 30, 5, 5);
  return image;
}

/// As in the client's lists.
QImage folderPicture() {
  QImage image(192, 192, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(255, 194, 71));
  painter.drawRoundedRect(image.rect(), 32, 32);
  painter.setBrush(Qt::white);
  painter.drawRoundedRect(48, 54, 46, 40, 8, 8);
  painter.drawRoundedRect(48, 66, 96, 72, 8, 8);
  return image;
}

void addProductPictures(Web& web) {
  web.add("/pictures/welcome.png", [](const base::HttpRequest&) { return png(welcomePicture()); });
  web.add("/pictures/full.png", [](const base::HttpRequest&) { return png(fullDiskSign()); });
  web.add(kFolderPicture, [](const base::HttpRequest&) { return png(folderPicture()); });
}

}  // namespace

const WebService kProductPictures{nullptr, addProductPictures};

}  // namespace service
