#pragma once

#include <QByteArray>
#include <QString>
#include <string>
#include <string_view>

/// Texts and bytes across the border between the app and the core. Any thread.
namespace facade {

/// Up to the first zero byte. Null only when it is no UTF-8.
QString toText(std::string_view utf8);
/// Never null.
QByteArray toData(std::string_view bytes);

/// Up to the first zero; empty for null.
std::string utf8(const QString& text);
inline std::string bytes(const QByteArray& data) {
  return data.toStdString();
}

}  // namespace facade
