#pragma once

#include <QDateTime>

/// The dates of photo lists, in the phone's time zone. Any thread.
/// The app does not use it yet.

QDate todayComponents();
/// "7月15日", with the year when it is not this one.
QString chineseDateString(const QDateTime& date);
/// "09:05" for today, else behind the date.
QString chineseTimeString(const QDateTime& date);
