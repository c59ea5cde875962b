#include "app/common/text/UWCategory.h"

#include "base/Process.h"

QString stringByArebic(int64_t number) {
  static const QString kDigits = QStringLiteral("零一二三四五六七八九");
  static const QString kUnits = QStringLiteral("个十百千万十百千亿十百千兆");
  const QString decimal = QString::number(number);
  if (number < 0 || decimal.size() > kUnits.size()) return {};

  const QChar zero = kDigits.front();
  QString words;
  bool groupHasDigits = false;  // a group of four zeros has no unit
  for (qsizetype place = decimal.size() - 1; place >= 0; --place) {
    const int digit = decimal[decimal.size() - 1 - place].digitValue();
    const bool endsGroup = place > 0 && place % 4 == 0;
    if (digit != 0) {
      words += QString(kDigits[digit]) + kUnits[place];
    } else if (endsGroup && groupHasDigits) {
      if (words.endsWith(zero)) words.chop(1);
      words += kUnits[place];
    } else if (!words.endsWith(zero)) {
      words += zero;
    }
    groupHasDigits = !endsGroup && (groupHasDigits || digit != 0);
  }
  return words.size() > 1 ? words.chopped(1) : words;  // the final 个 or 零
}

QColor changeAlpha(QColor color, double alpha) {
  color.setAlphaF(static_cast<float>(alpha));
  return color;
}

UWCache& UWCache::shareCache() {
  return *base::shared<UWCache>();
}

QVariant UWCache::objectForKey(const QString& key) {
  const std::lock_guard lock(mutex_);
  const QVariant* const value = values_.object(key);
  return value ? *value : QVariant();
}

void UWCache::setObject(const QVariant& value, const QString& key) {
  const std::lock_guard lock(mutex_);
  values_.insert(key, std::make_unique<QVariant>(value).release());
}
