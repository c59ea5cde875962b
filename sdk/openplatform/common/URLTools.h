#pragma once

#include <QMap>
#include <QString>

#include "platform/foundation/text/Url.h"

/// Joins, splits and opens the links of the open platform.
namespace openplatform {

using Fields = QMap<QString, QString>;

/// The platform's pages and apps each read a query in their own way.
struct QueryRules {
  /// What becomes of "a=b=c".
  enum class SecondEquals { staysInValue, endsValue, dropsPair };
  SecondEquals secondEquals;
  bool decodesKeys;
  bool decodesValues;
};
inline constexpr QueryRules kRawQuery{QueryRules::SecondEquals::staysInValue, false, false};
inline constexpr QueryRules kStrictQuery{QueryRules::SecondEquals::dropsPair, true, true};
inline constexpr QueryRules kBridgeQuery{QueryRules::SecondEquals::endsValue, true, true};
inline constexpr QueryRules kLoginQuery{QueryRules::SecondEquals::endsValue, false, true};

/// Skips parts without "=" or key, and those with a broken escape. The last of equal keys wins.
Fields parseQuery(const QString& query, const QueryRules& rules);
/// The strict query behind the first separator; empty without one.
Fields dictionaryByParseUrlFromSeparator(const QString& text, const QString& separator);

/// "a=1&b=2". Values are escaped but for the characters in `alsoSafe`; keys are not.
QString joinQuery(const Fields& fields, const QString& alsoSafe = {});
/// The query always begins with "?"; without fields the address stays as it is.
QString GetURLWithParam(const QString& url, const Fields& fields);
/// Escapes only what no link may hold.
QString escapeWholeUrl(const QString& text);
Fields fieldsOf(const QVariantMap& texts);
QVariantMap variantsOf(const Fields& fields);

// Main thread.
bool canOpen(const QString& url);
bool open(const QString& url);
/// The link that shows a page in one of the messenger's browsers, the newer first.
inline constexpr std::array kBrowserSchemes{"mkxbrowser://", "nrvbrowser://"};

}  // namespace openplatform
