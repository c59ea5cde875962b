#pragma once

#include <QDateTime>
#include <QStringList>
#include <memory>

#include "platform/foundation/text/Dates.h"

/// The one place that turns dates into the texts that screens show, by the phone's own clock and
/// calendar. Unix times are in seconds. Any thread.
class CloudDateFormatUtils {
 public:
  /// One per format and zone, kept for good.
  static std::shared_ptr<const platform::DateFormat> getDateFormatter(const QString& format);
  /// Null for a missing date or format.
  static QString getDateString(const QDateTime& date, const QString& format);
  static QString getDateStringFromTimestamp(double time, const QString& format);
  /// Reads the first 19 characters; invalid when there are fewer.
  static QDateTime getDateFromString(const QString& text, const QString& format);
  /// Of "yyyy-MM-dd HH:mm:ss", which the server writes in China's time for all phones.
  static QDateTime getDateFromServerString(const QString& text);

  /// "今天 09:30", "昨天 09:30" or "2016-07-15 09:30".
  static QString formatedDateDescription(const QDateTime& date);
  /// The same kind of text out of "yyyy-MM-dd HH:mm:ss".
  static QString formatedDateStrDescription(const QString& text);
  static QString dateStringAccurateToSeconds(const QDateTime& date);

  /// From the date back to the Monday of its week.
  static QStringList getWeekdayDescending(const QDateTime& date, const QString& format);
  static QString getYesterdayString(const QDateTime& date, const QString& format);
  static QString getTodayStringByFormat(const QString& format);
  static QString getWeekMondayString(const QDateTime& date, const QString& format);

  /// "4:07" or "1:05:09" for milliseconds.
  static QString formatedWithLongTime(int64_t milliseconds);

  /// Whole ones from now to the date, negative for the past.
  static int64_t minuteCountFrom(const QDateTime& date);
  static int64_t hourCountFrom(const QDateTime& date);
  static int64_t dayCountFrom(const QDateTime& date);

  /// Midnights.
  static QDateTime todayDate(const QDateTime& date);
  static QDateTime yesterdayDate(const QDateTime& date);
  static QDateTime thisWeekDate(const QDateTime& date);

  static bool isThisYearDate(const QDateTime& date);
  /// "07月15日", with the year when it is not this one.
  static QString formatedChineseSortedDate(double time);
  static QString formatedChineseYearDate(double time);
  /// "今天", "昨天", "明天", "7月15日" or "2015年7月15日".
  static QString fullyFormatedChineseYearDate(double time);
  static QString formatedHourAndMinute(double time);
};
