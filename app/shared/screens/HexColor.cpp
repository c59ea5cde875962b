#include "app/shared/screens/HexColor.h"

double colorComponentFrom(const QString& text, int start, int length) {
  const QString digits = text.mid(start, length);
  return (length == 1 ? digits + digits : digits).toInt(nullptr, 16) / 255.0;
}

QColor colorWithHexString(const QString& text) {
  const QString digits = QString(text).remove('#');
  const auto count = digits.size();
  if (count != 3 && count != 4 && count != 6 && count != 8) return Qt::transparent;
  const int length = count > 4 ? 2 : 1;
  const bool hasAlpha = count % 4 == 0;
  const auto component = [&](int index) {
    return static_cast<float>(colorComponentFrom(digits, index * length, length));
  };
  const int red = hasAlpha ? 1 : 0;
  return QColor::fromRgbF(component(red), component(red + 1), component(red + 2),
                          hasAlpha ? component(0) : 1);
}
