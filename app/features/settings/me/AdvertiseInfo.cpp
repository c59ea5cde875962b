#include "app/features/settings/me/AdvertiseInfo.h"

#include <QStringList>

AdvertiseInfo AdvertiseInfo::parse(const QString& text) {
  const QStringList fields = QString(text).replace('}', '|').split('|');
  AdvertiseInfo info{.shareLinksManagerURL = fields.value(1), .banners = {}};
  if (fields.value(2).isEmpty()) return info;
  for (qsizetype i = 2; i + 1 < fields.size(); i += 2) {
    info.banners.push_back({fields[i].mid(1), fields[i + 1]});
  }
  return info;
}
