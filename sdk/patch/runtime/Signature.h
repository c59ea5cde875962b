#pragma once

#include <QByteArray>
#include <QList>
#include <optional>

namespace patch {

/// The types of a method or block, each as a type encoding whose first character decides:
/// "cCsSiIlLqQfdB" numbers, ":" selector, "@" object, "@?" block, "#" class, "^x" pointer,
/// "*" C string, "{Name=...}" structure, "v" nothing. Any thread.
struct Signature {
  QByteArray result = "v";
  /// Without the receiver and the selector.
  QList<QByteArray> parameters;

  /// Reads a method's text, such as "v@:@B"; nullopt when it is malformed.
  static std::optional<Signature> parse(const QByteArray& text);
  QByteArray text() const { return result + "@:" + parameters.join(); }
};

/// The bytes that a value of the type takes; 0 when the encoding is malformed.
size_t sizeOf(const QByteArray& type);

}  // namespace patch
