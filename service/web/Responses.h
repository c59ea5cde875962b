#pragma once

#include <QBuffer>
#include <QImage>

#include "base/net/HttpServer.h"
#include "platform/foundation/records/Json.h"

/// What most of the small services answer with.
namespace service {

inline base::HttpResponse html(std::string page) {
  return {200, {{"Content-Type", "text/html; charset=utf-8"}}, std::move(page)};
}
inline base::HttpResponse json(const QJsonObject& object) {
  return {200, {{"Content-Type", "application/json"}}, platform::toJson(object).toStdString()};
}
inline base::HttpResponse png(const QImage& image) {
  QBuffer bytes;
  bytes.open(QIODevice::WriteOnly);
  image.save(&bytes, "PNG");
  return {200, {{"Content-Type", "image/png"}}, bytes.data().toStdString()};
}

}  // namespace service
