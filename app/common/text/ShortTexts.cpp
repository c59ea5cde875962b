#include "app/common/text/ShortTexts.h"

#include <charconv>
#include <cmath>

#include "app/common/text/CloudDateFormatUtils.h"

QString formatedShowTime(double time) {
  const QDateTime date = QDateTime::fromMSecsSinceEpoch(std::llround(time * 1000), Qt::UTC);
  return CloudDateFormatUtils::getDateString(
      date, CloudDateFormatUtils::isThisYearDate(date) ? "MM/dd HH:mm" : "yyyy/MM/dd HH:mm");
}

QString fixedPoint(double number, int decimals) {
  char text[400];
  const auto written =
      std::to_chars(text, std::end(text), number, std::chars_format::fixed, decimals);
  return written.ec == std::errc() ? QString::fromLatin1(text, written.ptr - text) : QString();
}

QString formatedDurationTime(uint64_t milliseconds) {
  return CloudDateFormatUtils::formatedWithLongTime(static_cast<int64_t>(milliseconds));
}

QString formatFileSize(int64_t bytes) {
  constexpr const char* kUnits[] = {"B", "KB", "MB", "GB", "TB", "PB"};
  double size = static_cast<double>(bytes);
  size_t unit = 0;
  for (; std::abs(size) >= 1024 && unit + 1 < std::size(kUnits); ++unit) size /= 1024;
  return fixedPoint(size, 1) + kUnits[unit];
}
