#pragma once

#include <QByteArray>
#include <QVariant>
#include <optional>

namespace platform {

/// The phone's property lists: text, 64-bit integers, reals, booleans, dates, bytes, lists and
/// maps, in their XML or binary (version 1.0) form. Other programs write them, so reading is
/// bounded. Any thread.
class PropertyList {
 public:
  enum class Form { binary, xml };

  /// Null when the value holds anything else, a missing one included.
  static QByteArray write(const QVariant& value, Form form = Form::binary);
  /// Either form; invalid when damaged or larger than 10 MB.
  static QVariant read(const QByteArray& bytes);

  /// The value as it would be read back: integers widened, typed lists made plain. Invalid when it
  /// does not fit into a property list.
  static QVariant plain(const QVariant& value);
};

/// Qt's variants keep null texts and bytes as values; for us they are absent.
bool isNone(const QVariant& value);

}  // namespace platform
