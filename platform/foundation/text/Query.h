#pragma once

#include <QMap>
#include <QString>

namespace platform {

/// Pages and apps each read a link's query in their own way; the defaults are the usual one.
struct QueryRules {
  /// What becomes of "a=b=c".
  enum class SecondEquals { staysInValue, endsValue, dropsPair };
  SecondEquals secondEquals = SecondEquals::staysInValue;
  bool decodesKeys = false;
  bool decodesValues = true;
};

/// Skips parts without "=" or key, and those with a broken escape. The last of equal keys wins.
QMap<QString, QString> parseQuery(const QString& query, const QueryRules& rules = {});

}  // namespace platform
