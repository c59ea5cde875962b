#pragma once

#include <map>
#include <typeindex>
#include <vector>

#include "sdk/patch/runtime/Class.h"
#include "sdk/patch/runtime/Monitor.h"

namespace patch {

inline const QString kRootClass = QStringLiteral("NSObject");

struct ProtocolMethod {
  QString selector;
  QByteArray encoding;
  MethodKind kind = MethodKind::instance;
};

/// The classes and protocols that scripts can name, and what scripts attach to instances. A C++
/// class is known here once a ClassBuilder has registered it. Any thread.
class Runtime {
 public:
  static Runtime& shared();
  Runtime();

  /// Null when there is none.
  Class* find(const QString& name) const;
  Class* find(const std::type_info& type) const;
  /// A class that exists already is returned as it is.
  Class& add(const QString& name, Class* superclass, NativeType native = {});
  /// Of any value but nil.
  Class& classOf(const QVariant& value) const;

  void addProtocol(const QString& name, std::vector<ProtocolMethod> methods);
  /// Null when the protocol does not declare the method.
  QByteArray methodTypesInProtocol(const QString& name, const QString& selector,
                                   MethodKind kind) const;

  /// An instance of an unregistered C++ subclass gets a class of that subclass's name, below the
  /// nearest registered one. When `type` itself is unregistered, scripts can only pass it on.
  QVariant wrap(std::shared_ptr<void> pointer, const std::type_info& type,
                const std::type_info& dynamicType);
  /// Throws Exception when scripts cannot make instances of the class.
  Object instantiate(Class& cls);

  QVariant property(const Object& object, const QString& name);
  void setProperty(const Object& object, const QString& name, QVariant value);
  std::shared_ptr<Monitor> monitor(const Object& object);
  /// Releases what was attached to instances that have gone. On the main thread, where screens
  /// may end.
  void sweep();

 private:
  struct Attached {
    /// Of an instance that a script has made.
    Class* cls = nullptr;
    QVariantHash properties;
    std::shared_ptr<Monitor> monitor;
  };

  Class& unregistered(const std::type_info& type);
  Object narrowed(Object object) const;
  Class& subclassFor(const std::type_info& type, Class& registered);
  Attached& attached(const Object& object);

  mutable std::recursive_mutex mutex_;
  std::map<QString, std::unique_ptr<Class>> classes_;
  std::map<std::type_index, Class*> registered_;
  std::map<std::type_index, Class*> subclasses_;
  std::map<std::type_index, std::unique_ptr<Class>> unregistered_;
  std::map<QString, std::vector<ProtocolMethod>> protocols_;
  std::map<std::weak_ptr<void>, Attached, std::owner_less<>> attached_;
};

/// The value as text, for log lines.
QString describe(const QVariant& value);

template <class T>
QVariant wrap(std::shared_ptr<T> object) {
  if (!object) return {};
  const T& instance = *object;
  return Runtime::shared().wrap(std::const_pointer_cast<std::remove_const_t<T>>(object), typeid(T),
                                typeid(instance));
}

/// Null when the value is no instance of T.
template <class T>
std::shared_ptr<T> unwrap(const QVariant& value) {
  const Object* const object = held<Object>(value);
  return object ? std::static_pointer_cast<T>(object->as(typeid(T))) : nullptr;
}

}  // namespace patch
