#pragma once

#include <QString>

/// Times and sizes as lists show them. Any thread.

/// "12/26 09:30", with the year when it is not this one. Unix time in seconds.
QString formatedShowTime(double time);
/// "1:01", or "1:00:00" from an hour on.
QString formatedDurationTime(uint64_t milliseconds);
/// "1.5MB"; petabytes are the largest unit.
QString formatFileSize(int64_t bytes);
/// As "%.*f" in the C locale: exact halves round to even, where Qt rounds them up.
QString fixedPoint(double number, int decimals);
