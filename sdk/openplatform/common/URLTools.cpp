#include "sdk/openplatform/common/URLTools.h"

#include "platform/events/Application.h"

namespace openplatform {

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
