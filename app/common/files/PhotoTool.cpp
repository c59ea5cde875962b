#include "app/common/files/PhotoTool.h"

#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Dates.h"

namespace {

QDate dayOf(const QDateTime& date) {
  return date.toTimeZone(platform::DeviceFacts::current().timeZone).date();
}

QString datePattern(const QDateTime& date) {
  return dayOf(date).year() == todayComponents().year() ? "M月d日" : "yyyy年M月d日";
}

}  // namespace

QDate todayComponents() {
  return platform::now().date();
}

QString chineseDateString(const QDateTime& date) {
  return platform::DateFormat::of(datePattern(date))->text(date);
}

QString chineseTimeString(const QDateTime& date) {
  const bool isToday = dayOf(date) == todayComponents();
  return platform::DateFormat::of(isToday ? QString("HH:mm") : datePattern(date) + " HH:mm")
      ->text(date);
}
