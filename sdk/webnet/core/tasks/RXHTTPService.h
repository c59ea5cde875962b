#pragma once

#include <QJsonObject>
#include <functional>
#include <memory>
#include <optional>

namespace webnet {

/// The line to the configuration and report services: one Triple-DES key for the run, sent wrapped
/// with every request. Shared; any thread.
class RXHTTPService {
 public:
  /// On the main thread. nullopt: no success status came. Empty: the body cannot be decrypted.
  using Completion = std::function<void(const std::optional<QByteArray>& body)>;

  RXHTTPService();

  /// The URL ends with "k=", to which the wrapped key is appended.
  void post(const QString& serviceUrl, const QJsonObject& form, Completion completion) const;

 private:
  const std::string desKey_;
  const QString rsaKey_;
};

/// A form's value for a text: "null" when it is empty.
inline QString orNull(const QString& text) {
  return text.isEmpty() ? QStringLiteral("null") : text;
}

}  // namespace webnet
