#pragma once

#include <QDateTime>
#include <QString>
#include <memory>
#include <mutex>

namespace platform {

/// The phone counts the seconds of its dates from the first of 2001, UTC.
constexpr int64_t kReferenceDateMs = 978'307'200'000;

/// The program's clock as a date, in the phone's own time zone.
QDateTime now();

/// Writes and reads dates by the phone's patterns ("yyyy-MM-dd HH:mm", "M月d日"), which differ from
/// Qt's. There is one per pattern, zone and locale, kept for good. Any thread.
class DateFormat {
 public:
  /// An empty zone is the phone's.
  static std::shared_ptr<const DateFormat> of(const QString& pattern, const QString& zone = {},
                                              const QString& locale = "zh_CN");
  ~DateFormat();

  /// Null for an invalid date.
  QString text(const QDateTime& date) const;
  /// Invalid when the text is not wholly a date of this pattern.
  QDateTime date(const QString& text) const;

 private:
  struct Formatter;
  explicit DateFormat(std::unique_ptr<Formatter> formatter);

  mutable std::mutex mutex_;
  const std::unique_ptr<Formatter> formatter_;
};

}  // namespace platform
