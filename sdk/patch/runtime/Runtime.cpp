#include "sdk/patch/runtime/Runtime.h"

#include <cxxabi.h>

#include "base/Log.h"
#include "base/Process.h"
#include "sdk/patch/runtime/RootClasses.h"

namespace patch {
namespace {

/// Without namespaces.
QString nameOf(const std::type_info& type) {
  const std::unique_ptr<char, decltype(&std::free)> full(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
  return QString(full ? full.get() : type.name()).section("::", -1);
}

const Class* nearestRegistered(const Class* cls) {
  while (cls && !cls->native().type) cls = cls->superclass();
  return cls;
}

}  // namespace

Runtime& Runtime::shared() {
  return *base::shared<Runtime>();
}

Runtime::Runtime() {
  addRootClasses(*this);
}

Class* Runtime::find(const QString& name) const {
  const std::lock_guard lock(mutex_);
  const auto found = classes_.find(name);
  return found == classes_.end() ? nullptr : found->second.get();
}

Class* Runtime::find(const std::type_info& type) const {
  const std::lock_guard lock(mutex_);
  const auto found = registered_.find(type);
  return found == registered_.end() ? nullptr : found->second;
}

Class& Runtime::add(const QString& name, Class* superclass, NativeType native) {
  const std::lock_guard lock(mutex_);
  auto& cls = classes_[name];
  if (cls) return *cls;
  cls = std::make_unique<Class>(name, superclass, native);
  if (native.type) registered_[*native.type] = cls.get();
  return *cls;
}

Class& Runtime::classOf(const QVariant& value) const {
  if (const Object* const object = held<Object>(value)) return *object->cls;
  if (const auto* const cls = held<Class*>(value)) return **cls;
  return *find(valueClassName(value));
}

void Runtime::addProtocol(const QString& name, std::vector<ProtocolMethod> methods) {
  const std::lock_guard lock(mutex_);
  protocols_[name] = std::move(methods);
}

QByteArray Runtime::methodTypesInProtocol(const QString& name, const QString& selector,
                                          MethodKind kind) const {
  const std::lock_guard lock(mutex_);
  const auto protocol = protocols_.find(name);
  if (protocol == protocols_.end()) return {};
  for (const ProtocolMethod& method : protocol->second) {
    if (method.selector == selector && method.kind == kind) return method.encoding;
  }
  return {};
}

// ---- Instances.

QVariant Runtime::wrap(std::shared_ptr<void> pointer, const std::type_info& type,
                       const std::type_info& dynamicType) {
  const std::lock_guard lock(mutex_);
  Class* const cls = find(type);
  if (!cls) return QVariant::fromValue(Object{std::move(pointer), &unregistered(type)});
  Object object = narrowed({std::move(pointer), cls});
  if (*object.cls->native().type != dynamicType) {
    object.cls = &subclassFor(dynamicType, *object.cls);
  } else if (const auto known = attached_.find(object.pointer); known != attached_.end()) {
    if (known->second.cls) object.cls = known->second.cls;
  }
  return QVariant::fromValue(object);
}

Class& Runtime::unregistered(const std::type_info& type) {
  auto& cls = unregistered_[type];
  if (!cls)
    cls = std::make_unique<Class>(nameOf(type), find(kRootClass), NativeType{.type = &type});
  return *cls;
}

/// The same instance as one of the most derived registered class.
Object Runtime::narrowed(Object object) const {
  for (const auto& [type, cls] : registered_) {
    if (cls->superclass() != object.cls || !cls->native().fromBase) continue;
    if (void* const address = cls->native().fromBase(object.pointer.get()))
      return narrowed({{object.pointer, address}, cls});
  }
  return object;
}

Class& Runtime::subclassFor(const std::type_info& type, Class& registered) {
  Class*& known = subclasses_[type];
  if (known && nearestRegistered(known) == &registered) return *known;
  known = &add(nameOf(type), &registered);
  // A script may have named the class before, by any of its bases.
  if (!known->native().type && registered.inherits(known->superclass()))
    known->setSuperclass(registered);
  if (nearestRegistered(known) == &registered) return *known;
  const QString advice = known->name() + " must be declared as a subclass of " + registered.name();
  base::logWarning("Fixora", advice.toStdString());
  return *(known = &registered);
}

Object Runtime::instantiate(Class& cls) {
  const Class* const registered = nearestRegistered(&cls);
  if (!registered || !registered->native().make)
    throw Exception{"InvalidArgument", "scripts cannot make a " + cls.name()};
  const Object object{registered->native().make(), &cls};
  const std::lock_guard lock(mutex_);
  if (registered != &cls) attached(object).cls = &cls;
  return object;
}

Runtime::Attached& Runtime::attached(const Object& object) {
  constexpr size_t kSweepEvery = 64;
  const auto [entry, isNew] = attached_.try_emplace(object.pointer);
  if (isNew && attached_.size() % kSweepEvery == 0) base::postToMain([] { shared().sweep(); });
  return entry->second;
}

QVariant Runtime::property(const Object& object, const QString& name) {
  const std::lock_guard lock(mutex_);
  return attached(object).properties.value(name);
}

void Runtime::setProperty(const Object& object, const QString& name, QVariant value) {
  const std::lock_guard lock(mutex_);
  attached(object).properties[name].swap(value);  // the old one is released after the lock
}

std::shared_ptr<Monitor> Runtime::monitor(const Object& object) {
  const std::lock_guard lock(mutex_);
  auto& monitor = attached(object).monitor;
  if (!monitor) monitor = std::make_shared<Monitor>();
  return monitor;
}

void Runtime::sweep() {
  decltype(attached_) gone;  // released after the lock
  const std::lock_guard lock(mutex_);
  for (auto next = attached_.begin(); next != attached_.end();) {
    const auto entry = next++;
    if (entry->first.expired()) gone.insert(attached_.extract(entry));
  }
}

QString describe(const QVariant& value) {
  if (!value.isValid()) return "nil";
  if (held<std::nullptr_t>(value)) return "<null>";
  if (const auto* const cls = held<Class*>(value)) return (*cls)->name();
  if (const Object* const object = held<Object>(value)) return '<' + object->cls->name() + '>';
  QStringList parts;
  if (const auto* const list = held<QVariantList>(value)) {
    for (const QVariant& element : *list) parts.append(describe(element));
    return '(' + parts.join(", ") + ')';
  }
  if (const auto* const map = held<QVariantMap>(value)) {
    for (const QString& key : map->keys()) parts.append(key + " = " + describe(map->value(key)));
    return '{' + parts.join("; ") + '}';
  }
  return value.toString();
}

}  // namespace patch
