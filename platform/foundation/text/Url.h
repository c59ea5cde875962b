#pragma once

#include <QMetaType>
#include <QString>
#include <QUrl>
#include <optional>

namespace platform {

/// A link as it was given: nothing is lower-cased, re-encoded or repaired, because partner apps
/// compare texts. Parts are cut out of the text on demand; a missing part is null, an empty one is
/// not.
class Url {
 public:
  Url() = default;
  /// A text with blanks, control characters or a broken scheme gives an invalid link.
  explicit Url(const QString& text);
  static Url fromFile(const QString& path);

  bool isValid() const { return !text_.isNull(); }
  const QString& text() const { return text_; }

  /// "a" of "a:rest" and of "a://host".
  QString scheme() const;
  /// All behind the scheme's colon.
  QString rest() const;
  QString user() const;
  QString password() const;
  QString host() const;
  std::optional<int> port() const;
  /// Decoded, without ";parameters" and without a slash at the end.
  QString path() const;
  QString parameters() const;
  /// As given, still encoded.
  QString query() const;
  QString fragment() const;

  QString lastPathComponent() const;
  bool isFile() const;

  /// For web views and HTTP, which need Qt's own type.
  QUrl toQUrl() const { return QUrl(text_); }

  bool operator==(const Url& other) const { return text_ == other.text_; }

 private:
  struct Parts;
  Parts parts() const;
  QString text_;
};

inline size_t qHash(const Url& url, size_t seed = 0) {
  return ::qHash(url.text(), seed);
}

/// Escapes, as UTF-8, every character but ASCII letters, digits, "-._~" and those given.
QString percentEncoded(const QString& text, const QString& alsoSafe = {});
/// Null when an escape is broken or the bytes are no UTF-8.
QString percentDecoded(const QString& text);

}  // namespace platform

Q_DECLARE_METATYPE(platform::Url)
