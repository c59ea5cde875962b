#pragma once

#include <utility>

#include "sdk/cloud/model/ZelvarModel.h"

/// Collects the fields that a model class declares into its table. For the one source file that
/// defines the class's fields().
namespace cloud {
namespace detail {

template <class Value>
Value writable(Value value) {
  return value;
}
/// Archives know no const.
template <class T>
std::shared_ptr<T> writable(std::shared_ptr<const T> model) {
  return std::const_pointer_cast<T>(model);
}

template <class T, auto getter, auto setter>
platform::Field fieldOf(Accessors<getter, setter> accessors) {
  using Value = decltype(writable((std::declval<T>().*getter)()));
  using Boxing = platform::FieldValue<Value>;
  platform::Field field{.name = accessors.key, .width = sizeof(Value)};
  field.get = [](const platform::Record& model) {
    return Boxing::toVariant(writable((static_cast<const T&>(model).*getter)()));
  };
  field.set = [](platform::Record& model, const QVariant& value) {
    (static_cast<T&>(model).*setter)(Boxing::fromVariant(value));
  };
  if constexpr (requires { typename Boxing::Nested; }) {
    field.nested = [] { return &Boxing::Nested::fields(); };
  }
  return field;
}

template <class T, int line>
concept DeclaresFieldAt = requires {
  T::fieldAt(Line<line>());
};

template <class T, int offset = 0, int... lines>
platform::RecordTable collect() {
  constexpr int line = T::firstLine + offset;
  if constexpr (offset == longestModel) {
    return platform::RecordTable::of<T>(T::className, &T::Base::fields(),
                                        {fieldOf<T>(T::fieldAt(Line<lines>()))...});
  } else if constexpr (DeclaresFieldAt<T, line>) {
    return collect<T, offset + 1, lines..., line>();
  } else {
    return collect<T, offset + 1, lines...>();
  }
}

}  // namespace detail

template <class T>
const platform::RecordTable& tableOf() {
  static const platform::RecordTable table = detail::collect<T>();
  return table;
}

}  // namespace cloud
