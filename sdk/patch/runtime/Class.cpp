#include "sdk/patch/runtime/Class.h"

namespace patch {

bool Class::inherits(const Class* other) const {
  return this == other || (superclass() && superclass()->inherits(other));
}

MethodPtr Class::find(MethodKind kind, const QString& selector) const {
  if (MethodPtr own = findOwn(kind, selector)) return own;
  return superclass() ? superclass()->find(kind, selector) : nullptr;
}

MethodPtr Class::findOwn(MethodKind kind, const QString& selector) const {
  const std::lock_guard lock(mutex_);
  return methods_[static_cast<size_t>(kind)].value(selector);
}

void Class::replace(MethodKind kind, const QString& selector, Method method) {
  // The old method is released after the lock.
  MethodPtr entry = std::make_shared<Method>(std::move(method));
  const std::lock_guard lock(mutex_);
  methods_[static_cast<size_t>(kind)][selector].swap(entry);
}

std::shared_ptr<void> Object::as(const std::type_info& type) const {
  void* address = pointer.get();
  for (const Class* each = cls; each; each = each->superclass()) {
    const NativeType& native = each->native();
    if (!native.type) continue;
    if (*native.type == type) return {pointer, address};
    if (!native.toBase) break;
    address = native.toBase(address);
  }
  return nullptr;
}

}  // namespace patch
