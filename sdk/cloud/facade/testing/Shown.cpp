#include "sdk/cloud/facade/testing/Shown.h"

namespace facade::testing {

QString shown(const ZelvarModel* model) {
  if (!model) return "-";
  for (const auto* key : {u"name", u"tagName", u"groupName", u"content", u"desc", u"feedDesc",
                          u"barTitle", u"picUrl", u"retCode"}) {
    if (const QVariant value = model->value(key); value.isValid()) return value.toString();
  }
  return QString::fromStdString(model->recordTable().name());
}

QString shown(const platform::Error& error) {
  if (!error) return "ok";
  return (error.domain == ZelvarErrorDomain ? "E" : error.domain + ':') + shown(error.code);
}

QString shown(ZelvarDataFrom source) {
  return QStringList{"memory", "cache", "network"}.at(static_cast<int>(source));
}

QString shown(const QString& text) {
  return text.isNull() ? "-" : text;
}

QString shown(const QByteArray& bytes) {
  return bytes.isNull() ? "-" : shown(bytes.size()) + 'B';
}

QString shown(const QVariant& value) {
  return value.typeId() == QMetaType::QByteArray ? shown(value.toByteArray()) : value.toString();
}

QString shown(const QSet<QString>& texts) {
  QStringList sorted = texts.values();
  sorted.sort();
  return shown(sorted);
}

}  // namespace facade::testing
