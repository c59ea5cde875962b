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

}  // namespace platform
