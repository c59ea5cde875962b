#include "sdk/cloud/model/ZelvarPOI.h"

#include <QStringList>

QString ZelvarPOI::showName() const {
  if (const QString stored = storedShowName(); !stored.isNull()) return stored;
  QStringList parts{nation_name(), city_name(), name()};
  parts.removeAll(QString());
  QString text = parts.isEmpty() ? addr() : parts.join(' ');
  if (text.isNull()) text = "";
  write(storedShowName_, text);
  return text;
}
