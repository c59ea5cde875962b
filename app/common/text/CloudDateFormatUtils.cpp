#include "app/common/text/CloudDateFormatUtils.h"

#include <cmath>

#include "platform/foundation/DeviceFacts.h"

namespace {

constexpr int64_t kDaySeconds = 86'400;

QDateTime fromUnix(double time) {
  return QDateTime::fromMSecsSinceEpoch(std::llround(time * 1000), Qt::UTC);
}

QDateTime byPhone(const QDateTime& date) {
  return date.toTimeZone(platform::DeviceFacts::current().timeZone);
}

/// The day that the phone's calendar shows at the time.
QDate phoneDay(const QDateTime& date) {
  return byPhone(date).date();
}

QDateTime phoneMidnight(const QDateTime& date, int daysLater) {
  return phoneDay(date).addDays(daysLater).startOfDay(platform::DeviceFacts::current().timeZone);
}

int64_t secondsFromNow(const QDateTime& date) {
  return (date.toMSecsSinceEpoch() - platform::now().toMSecsSinceEpoch()) / 1000;
}

}  // namespace

using Utils = CloudDateFormatUtils;

std::shared_ptr<const platform::DateFormat> Utils::getDateFormatter(const QString& format) {
  return platform::DateFormat::of(format);
}

QString Utils::getDateString(const QDateTime& date, const QString& format) {
  return format.isNull() ? QString() : getDateFormatter(format)->text(date);
}

QString Utils::getDateStringFromTimestamp(double time, const QString& format) {
  return getDateString(fromUnix(time), format);
}

QDateTime Utils::getDateFromString(const QString& text, const QString& format) {
  constexpr qsizetype kLength = 19;  // of "yyyy-MM-dd HH:mm:ss"
  return text.size() < kLength ? QDateTime() : getDateFormatter(format)->date(text.left(kLength));
}

QDateTime Utils::getDateFromServerString(const QString& text) {
  return platform::DateFormat::of("yyyy-MM-dd HH:mm:ss", "Asia/Hong_Kong")->date(text);
}

QString Utils::formatedDateDescription(const QDateTime& date) {
  const int64_t daysAgo = phoneDay(date).daysTo(phoneDay(platform::now()));
  const QString time = getDateString(date, "HH:mm");
  if (daysAgo == 0) return "今天 " + time;
  if (daysAgo == 1) return "昨天 " + time;
  return getDateString(date, "yyyy-MM-dd HH:mm");
}

QString Utils::formatedDateStrDescription(const QString& text) {
  if (text.size() <= 15) return text;
  const QDateTime now = platform::now();
  const QString today = getDateString(now, "yyyy-MM-dd");
  const QString yesterday = getDateString(now.addSecs(-kDaySeconds), "yyyy-MM-dd");
  if (today.left(4) != text.left(4)) return text.left(16);
  const QString day = text.left(10);
  const QString time = text.mid(11, 5);
  if (day == today) return "今天 " + time;
  if (day == yesterday) return "昨天 " + time;
  return text.mid(5, 11);
}

QString Utils::dateStringAccurateToSeconds(const QDateTime& date) {
  return getDateString(date, "yyyy年MM月dd HH:mm:ss");
}

QStringList Utils::getWeekdayDescending(const QDateTime& date, const QString& format) {
  const QDateTime local = byPhone(date);
  QStringList texts;
  for (int back = 0; back < local.date().dayOfWeek(); ++back) {
    texts << getDateString(local.addDays(-back), format);
  }
  return texts;
}

QString Utils::getYesterdayString(const QDateTime& date, const QString& format) {
  return getDateString(byPhone(date).addDays(-1), format);
}

QString Utils::getTodayStringByFormat(const QString& format) {
  return getDateString(platform::now(), format);
}

QString Utils::getWeekMondayString(const QDateTime& date, const QString& format) {
  const QStringList days = getWeekdayDescending(date, format);
  return days.isEmpty() ? QString() : days.last();
}

QString Utils::formatedWithLongTime(int64_t milliseconds) {
  if (milliseconds < 1) return "0:00";
  const long long seconds = milliseconds / 1000;
  const long long minutes = seconds / 60;
  if (seconds < 3600) return QString::asprintf("%lld:%02lld", minutes, seconds % 60);
  return QString::asprintf("%lld:%02lld:%02lld", seconds / 3600, minutes % 60, seconds % 60);
}

int64_t Utils::minuteCountFrom(const QDateTime& date) {
  return secondsFromNow(date) / 60;
}
int64_t Utils::hourCountFrom(const QDateTime& date) {
  return secondsFromNow(date) / 3600;
}
int64_t Utils::dayCountFrom(const QDateTime& date) {
  return secondsFromNow(date) / kDaySeconds;
}

QDateTime Utils::todayDate(const QDateTime& date) {
  return phoneMidnight(date, 0);
}
QDateTime Utils::yesterdayDate(const QDateTime& date) {
  return phoneMidnight(date, -1);
}
QDateTime Utils::thisWeekDate(const QDateTime& date) {
  return phoneMidnight(date, -7);
}

bool Utils::isThisYearDate(const QDateTime& date) {
  const QString day = getDateString(date, "yyyy-MM-dd");
  return day.size() >= 4 && day.left(4) == getTodayStringByFormat("yyyy-MM-dd").left(4);
}

QString Utils::formatedChineseSortedDate(double time) {
  return getDateStringFromTimestamp(time,
                                    isThisYearDate(fromUnix(time)) ? "MM月dd日" : "yyyy年MM月dd日");
}

QString Utils::formatedChineseYearDate(double time) {
  return getDateStringFromTimestamp(time, "yyyy年");
}

QString Utils::fullyFormatedChineseYearDate(double time) {
  const QDate today = phoneDay(platform::now());
  const QDate day = phoneDay(fromUnix(time));
  switch (today.daysTo(day)) {
    case 0:
      return "今天";
    case -1:
      return "昨天";
    case 1:
      return "明天";
    default:
      return getDateStringFromTimestamp(time,
                                        day.year() == today.year() ? "M月d日" : "yyyy年M月d日");
  }
}

QString Utils::formatedHourAndMinute(double time) {
  return getDateStringFromTimestamp(time, "HH:mm");
}
