#pragma once

#include <QMap>
#include <QString>

#include "platform/foundation/text/Query.h"
#include "platform/foundation/text/Url.h"

/// Joins, splits and opens the links of the open platform.
namespace openplatform {

using Fields = QMap<QString, QString>;

using platform::parseQuery;
using platform::QueryRules;

inline constexpr QueryRules kRawQuery{QueryRules::SecondEquals::staysInValue, false, false};
inline constexpr QueryRules kStrictQuery{QueryRules::SecondEquals::dropsPair, true, true};
inline constexpr QueryRules kBridgeQuery{QueryRules::SecondEquals::endsValue, true, true};
inline constexpr QueryRules kLoginQuery{QueryRules::SecondEquals::endsValue, false, true};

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
