#pragma once

#include <QString>
#include <QVariantMap>

namespace platform {

/// Why something failed; tests false when nothing did. The text is the given one or empty, never a
/// made-up sentence, so that callers can put their own in its place.
struct [[nodiscard]] Error {
  QString domain;
  int code = 0;
  QString text;
  QVariantMap details;

  explicit operator bool() const { return !domain.isNull(); }
  bool operator==(const Error&) const = default;
};

/// For log lines.
inline QString describe(const Error& error) {
  if (!error) return "(null)";
  return QStringLiteral("%1 %2 %3").arg(error.domain, QString::number(error.code), error.text);
}

}  // namespace platform
