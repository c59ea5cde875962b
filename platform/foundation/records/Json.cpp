#include "platform/foundation/records/Json.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace platform {

QJsonObject jsonObject(const QByteArray& bytes) {
  return QJsonDocument::fromJson(bytes).object();
}

std::optional<int64_t> jsonInteger(const QJsonValue& value) {
  if (value.isString()) {
    bool ok = false;
    const qlonglong number = value.toString().toLongLong(&ok);
    return ok ? std::optional<int64_t>(number) : std::nullopt;
  }
  if (!value.isDouble()) return std::nullopt;
  const double rough = value.toDouble();
  if (!(rough >= -0x1p63 && rough <= 0x1p63)) return std::nullopt;
  return value.toInteger(rough == 0x1p63 ? INT64_MAX : static_cast<qint64>(rough));
}

QString jsonText(const QJsonValue& value) {
  if (!value.isString()) return {};
  return value.toString().isNull() ? QString("") : value.toString();
}

QByteArray toJson(const QJsonValue& value) {
  // A document holds only objects and lists, so a plain value is cut out of a list.
  const QByteArray list = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
  return list.mid(1, list.size() - 2);
}

QByteArray toJsonInOrder(const QList<std::pair<QString, QJsonValue>>& members) {
  QByteArrayList parts;
  for (const auto& [key, value] : members) parts << toJson(key) + ':' + toJson(value);
  return '{' + parts.join(',') + '}';
}

}  // namespace platform
