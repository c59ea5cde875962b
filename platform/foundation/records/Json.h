#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QJsonValue>
#include <QList>
#include <QString>
#include <utility>

namespace platform {

/// Small readers over Qt's JSON. Integers are exact up to 64 bits.

/// Empty when the bytes are damaged or hold no object.
QJsonObject jsonObject(const QByteArray& bytes);

/// A number, or a text that is one, as servers send both; nullopt for anything else.
std::optional<int64_t> jsonInteger(const QJsonValue& value);
/// Null when the value is no text.
QString jsonText(const QJsonValue& value);

/// One line, without blanks.
QByteArray toJson(const QJsonValue& value);
/// An object whose keys keep the order given, for peers that compare or sign the text.
QByteArray toJsonInOrder(const QList<std::pair<QString, QJsonValue>>& members);

}  // namespace platform
