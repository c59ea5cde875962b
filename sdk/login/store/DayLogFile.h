#pragma once

#include <QByteArray>
#include <QString>

/// The login SDK's log on disk: one file for each day, made of compressed batches, each behind its
/// 32-bit length. On the logger's worker.
class DayLogFile {
 public:
  DayLogFile();

  /// Batches go to today's file from now on; files older than a week are removed.
  void beginDay();
  /// A file that reaches 1 MiB begins anew.
  void append(const QByteArray& lines) const;

  /// Any thread.
  QString pathOfDay(const QString& day) const;

 private:
  void removeOldFiles() const;

  const QString folder_;
  QString path_;
};
