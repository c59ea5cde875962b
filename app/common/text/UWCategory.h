#pragma once

#include <QByteArray>
#include <QCache>
#include <QColor>
#include <QVariant>
#include <mutex>

/// Small conversions of data, numbers and colours. Any thread.

/// 20 bytes; null when the file cannot be read to its end.
QByteArray SHADataFromFilePath(const QString& path);
/// 20 bytes; null for no bytes.
QByteArray SHAData(const QByteArray& bytes);
QString MD5String(const QString& text);
/// A decimal number that is the same in every run, so that it may name a file.
QString hashString(const QString& text);
/// "二千零一十八" for 2018. Null for negative numbers and for more than 13 digits.
QString stringByArebic(int64_t number);
QColor changeAlpha(QColor color, double alpha);

/// Values in memory; the least recently used ones are dropped.
class UWCache {
 public:
  static UWCache& shareCache();

  /// Invalid when missing.
  QVariant objectForKey(const QString& key);
  void setObject(const QVariant& value, const QString& key);

 private:
  std::mutex mutex_;
  QCache<QString, QVariant> values_;
};
