#pragma once

#include <QByteArray>

/// Blanks between the digits are skipped.
inline QByteArray hex(const char* digits) {
  return QByteArray::fromHex(digits);
}
