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

template <class... Arguments>
QVariantList slotsOf(const Arguments&... arguments) {
  return QVariantList{BridgeOf<Arguments>::to(arguments)...};
}

/// For the caller of a virtual method. The receiver must be owned by a shared pointer, which
/// `owner` gives when it is needed.
template <auto method, class T, class Owner, class... Arguments>
auto send(T& receiver, const Owner& owner, const Arguments&... arguments) {
  using Result = decltype((receiver.*method)(arguments...));
  if (site<method>.isPatched.load(std::memory_order_relaxed)) [[unlikely]] {
    if (const auto result = site<method>.forward(wrap(owner()), slotsOf(arguments...)))
      return BridgeOf<Result>::from(*result);
  }
  return (receiver.*method)(arguments...);
}

/// For the first line of a method of a class with shared_from_this(). Gives the script's result,
/// or nullopt when the body is to run.
template <auto method, class T, class... Arguments>
std::optional<QVariant> divert(const T& receiver, const Arguments&... arguments) {
  if (!site<method>.isPatched.load(std::memory_order_relaxed) || site<method>.takeBypass())
    return std::nullopt;
  return site<method>.forward(wrap(receiver.weak_from_this().lock()), slotsOf(arguments...));
}

/// The same for a static method of T.
template <class T, auto function, class... Arguments>
std::optional<QVariant> divertStatic(const Arguments&... arguments) {
  if (!site<function>.isPatched.load(std::memory_order_relaxed) || site<function>.takeBypass())
    return std::nullopt;
  Class* const cls = Runtime::shared().find(typeid(T));
  return site<function>.forward(cls ? QVariant::fromValue(cls) : QVariant(), slotsOf(arguments...));
}

}  // namespace patch
