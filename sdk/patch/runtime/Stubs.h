#pragma once

#include <optional>

#include "sdk/patch/runtime/Bridge.h"

/// The two ways in which native calls reach a patch. Either costs one atomic load until a script
/// has replaced the method, which ClassBuilder::replaceable() must have registered. Any thread.
namespace patch {

/// What the stubs know of one C++ function.
struct Site {
  std::atomic<bool> isPatched = false;
  std::atomic<const char*> selector = nullptr;

  /// The script's result; nullopt when no script replaces the method of this receiver.
  std::optional<QVariant> forward(const QVariant& receiver, const QVariantList& arguments) const;
  /// Calls the function itself: the stub in its first line lets this one call pass.
  QVariant bypass(const std::function<QVariant()>& call) const;
  /// True once within bypass().
  bool takeBypass() const;
};

template <auto function>
inline constinit Site site;

template <class Function>
struct ResultOfFunction;
template <class Result, class... Parameters>
struct ResultOfFunction<Result (*)(Parameters...)> : std::type_identity<Result> {};
template <class Result, class T, class... Parameters>
struct ResultOfFunction<Result (T::*)(Parameters...)> : std::type_identity<Result> {};
template <class Result, class T, class... Parameters>
struct ResultOfFunction<Result (T::*)(Parameters...) const> : std::type_identity<Result> {};
template <auto function>
using ResultOf = typename ResultOfFunction<decltype(function)>::type;

/// What a script has answered in place of a function; false when the function itself is to run.
template <class Result>
struct Patched {
  explicit operator bool() const { return slot.has_value(); }
  /// For `return *patched;`, also where the result is void.
  Result operator*() const {
    static_assert(!std::is_reference_v<decltype(BridgeOf<Result>::from(*slot))>,
                  "a script's nil must not throw into the app");
    return BridgeOf<Result>::from(*slot);
  }

  std::optional<QVariant> slot;
};

template <class... Arguments>
QVariantList slotsOf(const Arguments&... arguments) {
  return QVariantList{BridgeOf<Arguments>::to(arguments)...};
}

/// For the caller of a virtual method. The receiver must be owned by a shared pointer, which
/// `owner` gives when it is needed.
template <auto method, class T, class Owner, class... Arguments>
auto send(T& receiver, const Owner& owner, Arguments&&... arguments) {
  if (site<method>.isPatched.load(std::memory_order_relaxed)) [[unlikely]] {
    const Patched<ResultOf<method>> patched{
        site<method>.forward(wrap(owner()), slotsOf(arguments...))};
    if (patched) return *patched;
  }
  return (receiver.*method)(std::forward<Arguments>(arguments)...);
}

/// For the first line of a method of a class with shared_from_this(); see PATCHABLE.
template <auto method, class T, class... Arguments>
Patched<ResultOf<method>> divert(const T& receiver, const Arguments&... arguments) {
  if (!site<method>.isPatched.load(std::memory_order_relaxed) || site<method>.takeBypass())
    return {};
  return {site<method>.forward(BridgeOf<T>::to(receiver), slotsOf(arguments...))};
}

/// The same for a static method of T.
template <class T, auto function, class... Arguments>
Patched<ResultOf<function>> divertStatic(const Arguments&... arguments) {
  if (!site<function>.isPatched.load(std::memory_order_relaxed) || site<function>.takeBypass())
    return {};
  Class* const cls = Runtime::shared().find(typeid(T));
  return {
      site<function>.forward(cls ? QVariant::fromValue(cls) : QVariant(), slotsOf(arguments...))};
}

}  // namespace patch

/// The first line of a method that scripts may replace. Takes the method and its own parameters.
///
///   void ZVClipboard::sendText(const QString& text, std::function<void(bool)> done) {
///     PATCHABLE(ZVClipboard::sendText, text, done);
#define PATCHABLE(method, ...) \
  if (const auto patched = patch::divert<&method>(*this __VA_OPT__(, ) __VA_ARGS__)) return *patched
#define PATCHABLE_STATIC(Class, method, ...) \
  if (const auto patched = patch::divertStatic<Class, &Class::method>(__VA_ARGS__)) return *patched
