#include "platform/foundation/text/Query.h"

#include <QStringList>

#include "platform/foundation/text/Url.h"

namespace platform {

using SecondEquals = QueryRules::SecondEquals;

QMap<QString, QString> parseQuery(const QString& query, const QueryRules& rules) {
  QMap<QString, QString> fields;
  for (const QString& part : query.split('&')) {
    const qsizetype equals = part.indexOf('=');
    if (equals <= 0) continue;
    QString key = part.first(equals);
    QString value = part.sliced(equals + 1);
    if (const qsizetype second = value.indexOf('='); second >= 0) {
      if (rules.secondEquals == SecondEquals::dropsPair) continue;
      if (rules.secondEquals == SecondEquals::endsValue) value.truncate(second);
    }
    if (rules.decodesKeys) key = percentDecoded(key);
    if (rules.decodesValues && !value.isEmpty()) value = percentDecoded(value);
    if (!key.isNull() && !value.isNull()) fields[key] = value;
  }
  return fields;
}

}  // namespace platform
