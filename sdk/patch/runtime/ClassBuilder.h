#pragma once

#include "sdk/patch/runtime/Stubs.h"

namespace patch {

/// Opens a C++ class to scripts, one line a method; type encodings come from the C++ signatures.
/// `Base` is a base class that has been registered before. Used at start, before scripts run.
///
///   ClassBuilder<Label, View>("Label").method("setText:", &Label::setText);
template <class T, class Base = void>
class ClassBuilder {
 public:
  explicit ClassBuilder(const QString& name, Runtime& runtime = Runtime::shared())
      : class_(runtime.add(name, superclassIn(runtime), nativeType())) {}

  /// Scripts can call it: a member function, or a function whose first parameter is the receiver.
  template <class Function>
  ClassBuilder& method(const char* selector, Function function) {
    return add(MethodKind::instance, selector, instanceMethod(function));
  }

  template <class Function>
  ClassBuilder& classMethod(const char* selector, Function function) {
    return add(MethodKind::ofClass, selector, staticMethod(+function));
  }

  /// Scripts can also replace it for the native calls that go through a stub (Stubs.h).
  template <auto function>
  ClassBuilder& replaceable(const char* selector) {
    site<function>.selector = selector;
    if constexpr (std::is_member_function_pointer_v<decltype(function)>)
      return add(MethodKind::instance, selector,
                 withSite(instanceMethod(function), site<function>));
    else
      return add(MethodKind::ofClass, selector, withSite(staticMethod(function), site<function>));
  }

 private:
  static Class* superclassIn(const Runtime& runtime) {
    return std::is_void_v<Base> ? runtime.find(kRootClass) : runtime.find(typeid(Base));
  }

  static NativeType nativeType() {
    NativeType native{.type = &typeid(T)};
    if constexpr (!std::is_void_v<Base>) {
      native.toBase = [](void* own) -> void* { return static_cast<Base*>(static_cast<T*>(own)); };
      native.fromBase = [](void* base) -> void* {
        return dynamic_cast<T*>(static_cast<Base*>(base));
      };
    }
    if constexpr (std::is_default_constructible_v<T>)
      native.make = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
    return native;
  }

  template <class Result, class Receiver, class... Parameters, class Function>
  static Method withReceiver(Function function) {
    return {signatureOf<Result, Parameters...>(),
            [function](const QVariant& receiver, QVariantList arguments) {
              arguments.prepend(receiver);
              return callWithSlots<Result, Receiver, Parameters...>(function, arguments);
            }};
  }
  template <class Result, class Owner, class... Parameters>
  static Method instanceMethod(Result (Owner::*function)(Parameters...)) {
    if constexpr (std::is_base_of_v<Owner, T>)
      return withReceiver<Result, T, Parameters...>(function);
    else
      return withReceiver<Result, T, Parameters...>(
          [function](T& receiver, Parameters... values) -> Result {
            if (auto* const owner = dynamic_cast<Owner*>(&receiver))
              return (owner->*function)(std::forward<Parameters>(values)...);
            throw Exception{"InvalidArgument", "the instance has no such method"};
          });
  }
  template <class Result, class Owner, class... Parameters>
  static Method instanceMethod(Result (Owner::*function)(Parameters...) const) {
    return withReceiver<Result, T, Parameters...>(function);
  }
  template <class Result, class Receiver, class... Parameters>
  static Method instanceMethod(Result (*function)(Receiver, Parameters...)) {
    return withReceiver<Result, Receiver, Parameters...>(function);
  }
  template <class Lambda>
  requires std::is_class_v<Lambda>
  static Method instanceMethod(Lambda lambda) { return instanceMethod(+lambda); }

  template <class Result, class... Parameters>
  static Method staticMethod(Result (*function)(Parameters...)) {
    return {signatureOf<Result, Parameters...>(),
            [function](const QVariant&, const QVariantList& arguments) {
              return callWithSlots<Result, Parameters...>(function, arguments);
            }};
  }

  static Method withSite(Method method, Site& site) {
    method.isPatched = &site.isPatched;
    method.call = [&site, call = method.call](const QVariant& receiver,
                                              const QVariantList& values) {
      return site.bypass([&] { return call(receiver, values); });
    };
    return method;
  }

  ClassBuilder& add(MethodKind kind, const char* selector, Method method) {
    class_.replace(kind, selector, std::move(method));
    return *this;
  }

  Class& class_;
};

}  // namespace patch
