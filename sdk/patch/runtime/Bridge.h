#pragma once

#include <QRectF>
#include <cstring>
#include <type_traits>

#include "platform/foundation/Error.h"
#include "sdk/patch/runtime/Runtime.h"

/// How C++ types cross the method table: Bridge<T> has T's type encoding, and turns a T into its
/// slot (see Method) and back. Any thread.
namespace patch {

/// A number of any kind as 64 bits; fractions are dropped, and what is too large saturates.
uint64_t integerBits(const QVariant& number);

/// Specialise it for a trivially copyable structure: "{Pair=id}".
template <class T>
inline constexpr const char* kStructEncoding = nullptr;
template <>
inline constexpr auto kStructEncoding<QRectF> = "{CGRect={CGPoint=dd}{CGSize=dd}}";
template <>
inline constexpr auto kStructEncoding<QPointF> = "{CGPoint=dd}";
template <>
inline constexpr auto kStructEncoding<QSizeF> = "{CGSize=dd}";

struct Selector {
  QString name;
};

template <class T>
struct Bridge;
template <class T>
using BridgeOf = Bridge<std::remove_cvref_t<T>>;

template <>
struct Bridge<void> {
  static QByteArray encoding() { return "v"; }
  static void from(const QVariant&) {}
};

template <class T>
requires std::is_arithmetic_v<T>
struct Bridge<T> {
  static QByteArray encoding() {
    if (std::is_same_v<T, bool>) return "B";
    if (std::is_floating_point_v<T>) return sizeof(T) == sizeof(float) ? "f" : "d";
    return {1, (std::is_signed_v<T> ? " cs i   q" : " CS I   Q")[sizeof(T)]};
  }
  static QVariant to(T value) {
    if constexpr (std::is_same_v<T, bool>)
      return value;
    else if constexpr (std::is_floating_point_v<T>)
      return double{value};
    else if constexpr (std::is_signed_v<T>)
      return qlonglong{value};
    else
      return qulonglong{value};
  }
  static T from(const QVariant& slot) {
    if constexpr (std::is_same_v<T, bool>)
      return slot.toBool();
    else if constexpr (std::is_floating_point_v<T>)
      return static_cast<T>(slot.toDouble());
    else
      return static_cast<T>(integerBits(slot));
  }
};

/// Scripts know the numbers.
template <class T>
requires std::is_enum_v<T>
struct Bridge<T> {
  using Number = Bridge<std::underlying_type_t<T>>;

  static QByteArray encoding() { return Number::encoding(); }
  static QVariant to(T value) { return Number::to(static_cast<std::underlying_type_t<T>>(value)); }
  static T from(const QVariant& slot) { return static_cast<T>(Number::from(slot)); }
};

template <class T>
requires(kStructEncoding<T> != nullptr) struct Bridge<T> {
  static QByteArray encoding() { return kStructEncoding<T>; }
  static QVariant to(const T& value) {
    return QByteArray(reinterpret_cast<const char*>(&value), sizeof(T));
  }
  static T from(const QVariant& slot) {
    const QByteArray bytes = slot.toByteArray().leftJustified(sizeof(T), '\0');
    T value;
    std::memcpy(&value, bytes.data(), sizeof(T));
    return value;
  }
};

/// Values that a variant holds as they are.
template <class T, char code = '@'>
struct ValueBridge {
  static QByteArray encoding() { return {1, code}; }
  static QVariant to(const T& value) { return QVariant::fromValue(value); }
  static T from(const QVariant& slot) { return slot.value<T>(); }
};
template <>
struct Bridge<QVariant> : ValueBridge<QVariant> {};
template <>
struct Bridge<QVariantList> : ValueBridge<QVariantList> {};
template <>
struct Bridge<QVariantMap> : ValueBridge<QVariantMap> {};
template <>
struct Bridge<QByteArray> : ValueBridge<QByteArray> {};
template <>
struct Bridge<Class*> : ValueBridge<Class*, '#'> {};
template <>
struct Bridge<QString> : ValueBridge<QString> {
  static QVariant to(const QString& text) { return text.isNull() ? QVariant() : text; }
};

template <>
struct Bridge<Selector> {
  static QByteArray encoding() { return ":"; }
  static QVariant to(const Selector& selector) { return Bridge<QString>::to(selector.name); }
  static Selector from(const QVariant& slot) { return {slot.toString()}; }
};

template <class T>
struct Bridge<T*> {
  static QByteArray encoding() { return '^' + Bridge<T>::encoding(); }
  static QVariant to(T* pointer) { return QVariant::fromValue(static_cast<void*>(pointer)); }
  static T* from(const QVariant& slot) { return static_cast<T*>(slot.value<void*>()); }
};

template <class T>
struct Bridge<std::shared_ptr<T>> {
  static QByteArray encoding() { return std::is_same_v<T, Block> ? "@?" : "@"; }
  static QVariant to(const std::shared_ptr<T>& object) { return wrap(object); }
  static std::shared_ptr<T> from(const QVariant& slot) { return unwrap<T>(slot); }
};

template <class List>
struct ListBridge {
  using Element = BridgeOf<typename List::value_type>;

  static QByteArray encoding() { return "@"; }
  static QVariant to(const List& values) {
    QVariantList list;
    for (const auto& value : values) list.append(Element::to(value));
    return list;
  }
  static List from(const QVariant& slot) {
    List values;
    for (const QVariant& element : slot.toList()) values.push_back(Element::from(element));
    return values;
  }
};
template <class T>
struct Bridge<QList<T>> : ListBridge<QList<T>> {};
template <class T>
struct Bridge<std::vector<T>> : ListBridge<std::vector<T>> {};

/// Nil when nothing has failed.
template <>
struct Bridge<platform::Error> {
  static QByteArray encoding() { return "@"; }
  static QVariant to(const platform::Error& error) {
    return error ? wrap(std::make_shared<platform::Error>(error)) : QVariant();
  }
  static platform::Error from(const QVariant& slot) {
    const auto error = unwrap<platform::Error>(slot);
    return error ? *error : platform::Error();
  }
};

/// Null when no shared pointer owns the object.
template <class T>
std::shared_ptr<T> ownerOf(T& object) {
  const auto owner = object.weak_from_this().lock();
  return owner ? std::shared_ptr<T>(owner, &object) : nullptr;
}

/// An instance that a function takes by reference, so that it cannot be nil.
template <class T>
struct Bridge {
  static QByteArray encoding() { return "@"; }
  /// What no shared pointer owns: nil for an object, a copy of a value.
  static QVariant to(const T& object) {
    if constexpr (requires { object.weak_from_this(); })
      return wrap(ownerOf(object));
    else
      return wrap(std::make_shared<T>(object));
  }
  static T& from(const QVariant& slot) {
    if (const auto object = unwrap<T>(slot)) return *object;
    throw Exception{"InvalidArgument", describe(slot) + " is not of the expected class"};
  }
};

template <class Result, class... Parameters>
Signature signatureOf() {
  return {BridgeOf<Result>::encoding(), {BridgeOf<Parameters>::encoding()...}};
}

/// Calls the function with the slots as its parameters; missing ones are nil.
template <class Result, class... Parameters, class Function>
QVariant callWithSlots(const Function& function, const QVariantList& arguments) {
  return [&]<size_t... index>(std::index_sequence<index...>)->QVariant {
    const auto call = [&]() -> Result {
      return std::invoke(function, BridgeOf<Parameters>::from(arguments.value(index))...);
    };
    if constexpr (std::is_void_v<Result>) {
      call();
      return {};
    } else {
      return BridgeOf<Result>::to(call());
    }
  }
  (std::index_sequence_for<Parameters...>());
}

/// For native callers. A native block that a script has passed in the place of another kind may not
/// take the arguments: that is logged, and gives nil.
QVariant callBlock(const Block& block, const QVariantList& arguments);

template <class Result, class... Parameters>
struct Bridge<std::function<Result(Parameters...)>> {
  using Function = std::function<Result(Parameters...)>;

  static QByteArray encoding() { return "@?"; }
  static QVariant to(const Function& function) {
    if (!function) return {};
    const auto call = [function](const QVariantList& arguments) {
      return callWithSlots<Result, Parameters...>(function, arguments);
    };
    return wrap(std::make_shared<Block>(Block{
        .signature = signatureOf<Result, Parameters...>(), .call = call, .native = function}));
  }
  static Function from(const QVariant& slot) {
    const auto block = unwrap<Block>(slot);
    if (!block) return {};
    if (const auto* const same = std::any_cast<Function>(&block->native)) return *same;
    return [block](Parameters... values) {
      return BridgeOf<Result>::from(callBlock(*block, {BridgeOf<Parameters>::to(values)...}));
    };
  }
};

}  // namespace patch
