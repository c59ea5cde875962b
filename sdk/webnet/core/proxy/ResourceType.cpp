#include "sdk/webnet/core/proxy/ResourceType.h"

namespace webnet {
namespace {

constexpr qsizetype kScanned = 10;
constexpr qsizetype kSchemeSize = 7;  // "http://"

/// An extension near the end of the URL, else the extension or last segment before its query.
QString extensionOf(const QString& url) {
  const QString tail = url.right(kScanned);
  if (tail.contains('.')) return tail.section('.', -1).section('?', 0, 0);
  const qsizetype query = url.indexOf('?', kSchemeSize);
  const QString before = url.left(std::max<qsizetype>(query, 0)).right(kScanned);
  const qsizetype mark = std::max(before.lastIndexOf('.'), before.lastIndexOf('/'));
  return mark < 0 ? QString() : before.mid(mark + 1);
}

}  // namespace

ResourceType subResourceTypeForRequest(const platform::HttpRequest& request) {
  using enum ResourceType;
  static const QHash<QString, ResourceType> types{
      {"htm", page},      {"html", page},   {"shtml", page},     {"manifest", page},
      {"js", script},     {"ajax", script}, {"jpg", image},      {"png", image},
      {"bmp", image},     {"gif", image},   {"tif", image},      {"ico", image},
      {"svg", image},     {"image", image}, {"css", styleSheet}, {"jsp", serverPage},
      {"php", serverPage}};
  const bool wantsStyle = platform::headerValue(request.headers, "Accept").endsWith("/css");
  return types.value(extensionOf(request.url).toLower(), wantsStyle ? styleSheet : other);
}

}  // namespace webnet
