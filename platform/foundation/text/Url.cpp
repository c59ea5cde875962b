#include "platform/foundation/text/Url.h"

#include <algorithm>

#include "base/Text.h"
#include "platform/foundation/text/Text.h"

namespace platform {
namespace {

bool isSchemeCharacter(QChar c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '+' ||
         c == '-' || c == '.' || c == '_';
}

/// Where the scheme's colon stands; -1 for a relative link.
qsizetype schemeEnd(QStringView text) {
  const auto end = std::find_if_not(text.begin(), text.end(), isSchemeCharacter);
  return end != text.end() && *end == ':' && end != text.begin() ? end - text.begin() : -1;
}

/// Cuts the text at the first mark and returns what stood behind it; null without a mark.
QStringView cutBehind(QStringView& text, QChar mark) {
  const qsizetype at = text.indexOf(mark);
  if (at < 0) return {};
  const QStringView behind = text.sliced(at + 1);
  text = text.first(at);
  return behind;
}

/// An escape that cannot be read stands for itself.
QString decodedOrSame(QStringView text) {
  if (text.isNull()) return {};
  const QString same = text.toString();
  const QString decoded = percentDecoded(same);
  return decoded.isNull() ? same : decoded;
}

}  // namespace

struct Url::Parts {
  QStringView scheme, user, password, host, port, path, parameters, query, fragment;
};

Url::Url(const QString& text) {
  const bool isBroken = std::any_of(text.begin(), text.end(), [](QChar c) {
    return c.isSpace() || c.category() == QChar::Other_Control;
  });
  if (!text.isEmpty() && !isBroken && !text.startsWith(':')) text_ = text;
}

Url Url::fromFile(const QString& path) {
  return Url("file://" + percentEncoded(path, "/!$&'()*+,=:@"));
}

Url::Parts Url::parts() const {
  Parts parts;
  QStringView left = text_;
  const qsizetype colon = schemeEnd(left);
  if (colon >= 0) {
    parts.scheme = left.first(colon);
    left = left.sliced(colon + 1);
    if (!left.startsWith('/')) return parts;  // "mailto:somebody" has no parts of its own
  }
  parts.fragment = cutBehind(left, '#');
  parts.query = cutBehind(left, '?');
  if (left.startsWith(QLatin1String("//"))) {
    left = left.sliced(2);
    const qsizetype slash = left.indexOf('/');
    QStringView host = slash < 0 ? left : left.first(slash);
    left = slash < 0 ? QStringView() : left.sliced(slash);
    const qsizetype at = host.lastIndexOf('@');
    if (at >= 0) {
      parts.user = host.first(at);
      parts.password = cutBehind(parts.user, ':');
      host = host.sliced(at + 1);
    }
    const qsizetype portColon = host.lastIndexOf(':');
    if (portColon > host.lastIndexOf(']')) {
      parts.port = host.sliced(portColon + 1);
      host = host.first(portColon);
    }
    if (!host.isEmpty()) parts.host = host;
  }
  parts.parameters = cutBehind(left, ';');
  parts.path = left;
  return parts;
}

QString Url::scheme() const {
  return parts().scheme.toString();
}

QString Url::rest() const {
  return text_.mid(schemeEnd(text_) + 1);
}

QString Url::user() const {
  return decodedOrSame(parts().user);
}
QString Url::password() const {
  return decodedOrSame(parts().password);
}
QString Url::host() const {
  return decodedOrSame(parts().host);
}

std::optional<int> Url::port() const {
  bool ok = false;
  const int port = parts().port.toInt(&ok);
  return ok ? std::optional(port) : std::nullopt;
}

QString Url::path() const {
  QStringView path = parts().path;
  if (path.size() > 1 && path.endsWith('/')) path.chop(1);
  return decodedOrSame(path);
}

QString Url::parameters() const {
  return parts().parameters.toString();
}
QString Url::query() const {
  return parts().query.toString();
}
QString Url::fragment() const {
  return parts().fragment.toString();
}

QString Url::lastPathComponent() const {
  return platform::lastPathComponent(path());
}

bool Url::isFile() const {
  return parts().scheme.compare(QLatin1String("file"), Qt::CaseInsensitive) == 0;
}

QString percentEncoded(const QString& text, const QString& alsoSafe) {
  if (text.isNull()) return {};
  return QString::fromStdString(base::percentEncode(text.toStdString(), alsoSafe.toStdString()));
}

QString percentDecoded(const QString& text) {
  const auto bytes = base::percentDecode(text.toStdString());
  return bytes ? textFromUtf8(QByteArray::fromStdString(*bytes)) : QString();
}

}  // namespace platform
