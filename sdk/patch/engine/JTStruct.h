#pragma once

#include <QVariant>
#include <vector>

namespace patch {

/// The bytes of a C structure in a script's hands, with the fields that the script has declared by
/// defineJTStruct(). One thread at a time.
class JTStruct {
 public:
  /// Registers the class.
  static void open();
  /// Looks up the declaration of the type.
  JTStruct(const QByteArray& type, const QByteArray& bytes);

  /// Null when the type is undeclared.
  const QString& typeKey() const { return typeKey_; }
  uintptr_t address() const { return reinterpret_cast<uintptr_t>(memory_.data()); }
  QByteArray bytes() const { return {memory_.data(), std::ssize(memory_)}; }

  /// The place is an address. Both refuse in silence an unknown field, and a place outside.
  QVariant readParamByPlace(uint64_t place, const QString& name);
  void writeParamByPlace(uint64_t place, const QString& name, const QVariant& value);

 private:
  /// Null when the field does not lie there.
  char* fieldAt(uint64_t place, const QString& name);

  QString typeKey_;
  QHash<QString, QByteArray> fieldTypes_;
  std::vector<char> memory_;
};

/// A dictionary for the seven geometry and range structures, a JTStruct for any other.
QVariant structureValue(const QByteArray& type, const QByteArray& bytes);
/// Exactly the bytes that the type takes; what the value does not give is zero.
QByteArray structureBytes(const QByteArray& type, const QVariant& value);

}  // namespace patch
