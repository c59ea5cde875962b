#pragma once

#include <QCache>
#include <QColor>
#include <QVariant>
#include <mutex>

/// Numbers as words, colours, and values in memory. Any thread.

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
