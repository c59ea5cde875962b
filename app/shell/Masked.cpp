#include "app/shell/Masked.h"

#include <QRegularExpression>

namespace shell {

QString masked(const platform::Url& link) {
  // Partner apps put their values where the host should be, so the first odd character ends it.
  static const QRegularExpression kPlainStart(R"(^[\w+.-]+:(//[\w.-]*(:\d+)?(/[\w./-]*)?)?)");
  const QString start = link.user().isNull() ? kPlainStart.match(link.text()).captured()
                                             : link.scheme() + "://" + link.host();
  return start == link.text() ? start : start + "***";
}

QString masked(const QVariantMap& payload) {
  return '{' + payload.keys().join(", ") + '}';
}

QString masked(const QByteArray& token) {
  return QString("%1 bytes").arg(token.size());
}

}  // namespace shell
