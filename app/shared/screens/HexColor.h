#pragma once

#include <QColor>
#include <QString>

/// Colours from text and numbers. Any thread.
/// The app does not use it yet.

/// "RGB", "ARGB", "RRGGBB" or "AARRGGBB", with "#" or without; any other length is clear.
QColor colorWithHexString(const QString& text);
/// One component, from 0 to 1. A single digit counts twice; what is no number is 0.
double colorComponentFrom(const QString& text, int start, int length);
/// Red, green and blue from the lower 24 bits, opaque.
inline QColor colorWithIntValue(int32_t value) {
  return QColor::fromRgb(static_cast<QRgb>(value));
}
