#pragma once

#include <QByteArray>
#include <QString>

/// The login SDK's log on disk: one file for each day, made of compressed batches, each behind its
/// 32-bit length. On the logger's worker.
class DayLogFile {
 public:
  DayLogFile();

  /// To today's file, which begins anew when it reaches 1 MiB. The first batch of a day removes
  /// files older than a week.
  void append(const QByteArray& lines);

  /// Any thread.
  QString pathOfDay(const QString& day) const;

 private:
  void beginDay();
  void removeOldFiles() const;

  const QString folder_;
  QString path_;
};
