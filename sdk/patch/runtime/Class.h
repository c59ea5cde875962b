#pragma once

#include <QHash>
#include <QVariant>
#include <any>
#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <typeinfo>

#include "sdk/patch/runtime/Signature.h"

namespace patch {

enum class MethodKind { instance, ofClass };

/// One entry of a method table. Arguments and results are "slots": variants in the form of their
/// type encoding. A number is a number, a selector its name, a class a Class*, a pointer a void*,
/// a structure its bytes; an invalid variant is nil or zero.
struct Method {
  Signature signature;
  /// For scripts: it may throw an Exception.
  std::function<QVariant(const QVariant& receiver, const QVariantList& arguments)> call;
  /// The flag that native callers test; null when they call past the table.
  std::atomic<bool>* isPatched = nullptr;
  /// For native callers, and only in a script's method. Never throws; nullopt when what the script
  /// replaces has yet to run.
  std::function<std::optional<QVariant>(const QVariant& receiver, const QVariantList& arguments)>
      runScript = nullptr;
};
using MethodPtr = std::shared_ptr<const Method>;

/// The C++ type behind a registered class.
struct NativeType {
  const std::type_info* type = nullptr;
  /// Casts to and from the type of the superclass; null when that is no C++ base.
  void* (*toBase)(void*) = nullptr;
  void* (*fromBase)(void*) = nullptr;
  /// Null when scripts cannot make one.
  std::shared_ptr<void> (*make)() = nullptr;
};

/// A class as scripts see it: a name, a superclass and methods by selector. Any thread.
class Class {
 public:
  Class(QString name, Class* superclass, NativeType native)
      : name_(std::move(name)), superclass_(superclass), native_(native) {}

  const QString& name() const { return name_; }
  Class* superclass() const { return superclass_; }
  void setSuperclass(Class& superclass) { superclass_ = &superclass; }
  const NativeType& native() const { return native_; }
  bool inherits(const Class* other) const;

  /// Also an inherited one; null when there is none.
  MethodPtr find(MethodKind kind, const QString& selector) const;
  MethodPtr findOwn(MethodKind kind, const QString& selector) const;
  void replace(MethodKind kind, const QString& selector, Method method);

 private:
  const QString name_;
  std::atomic<Class*> superclass_;
  const NativeType native_;
  mutable std::mutex mutex_;
  std::array<QHash<QString, MethodPtr>, 2> methods_;
};

/// A counted reference to an instance. It points at the C++ type of the nearest registered class.
struct Object {
  std::shared_ptr<void> pointer;
  Class* cls = nullptr;

  /// Null when the instance is not of that type.
  std::shared_ptr<void> as(const std::type_info& type) const;
  bool operator==(const Object& other) const {
    return !pointer.owner_before(other.pointer) && !other.pointer.owner_before(pointer);
  }
};

/// A closure with a signature, native or made from a script function.
struct Block {
  Signature signature;
  std::function<QVariant(const QVariantList& arguments)> call;
  /// The script function behind it, if any.
  QVariant script;
  /// The std::function behind it, if any.
  std::any native;
};

/// Thrown by native code that a script has called. Scripts can catch it; it never reaches the app.
struct Exception {
  QString name;
  QString reason;
};

/// The value inside the variant, null when it holds another type.
template <class T>
const T* held(const QVariant& value) {
  const bool isOfType = value.metaType() == QMetaType::fromType<T>();
  return isOfType ? static_cast<const T*>(value.constData()) : nullptr;
}

}  // namespace patch
