#include "sdk/openplatform/common/URLTools.h"

#include "platform/events/Application.h"

namespace openplatform {

using platform::percentDecoded;
using SecondEquals = QueryRules::SecondEquals;

Fields parseQuery(const QString& query, const QueryRules& rules) {
  Fields fields;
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

Fields dictionaryByParseUrlFromSeparator(const QString& text, const QString& separator) {
  const qsizetype at = text.indexOf(separator);
  return at < 0 ? Fields() : parseQuery(text.sliced(at + separator.size()), kStrictQuery);
}

QString joinQuery(const Fields& fields, const QString& alsoSafe) {
  QStringList pairs;
  for (const auto& [key, value] : fields.asKeyValueRange()) {
    pairs << key + '=' + platform::percentEncoded(value, alsoSafe);
  }
  return pairs.join('&');
}

QString GetURLWithParam(const QString& url, const Fields& fields) {
  return url.isNull() || fields.isEmpty() ? url : url + '?' + joinQuery(fields, "'@");
}

QString escapeWholeUrl(const QString& text) {
  return platform::percentEncoded(text, "!*'();:@&=+$,/?");
}

Fields fieldsOf(const QVariantMap& texts) {
  Fields fields;
  for (const auto& [key, value] : texts.asKeyValueRange()) fields[key] = value.toString();
  return fields;
}

QVariantMap variantsOf(const Fields& fields) {
  QVariantMap texts;
  for (const auto& [key, value] : fields.asKeyValueRange()) texts[key] = value;
  return texts;
}

bool canOpen(const QString& url) {
  return platform::Application::shared()->urlOpener().canOpen(platform::Url(url));
}

bool open(const QString& url) {
  return platform::Application::shared()->urlOpener().open(platform::Url(url));
}

}  // namespace openplatform
