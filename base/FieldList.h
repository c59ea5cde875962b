#pragma once

namespace base {

/// The fields that a struct reads and writes, as one value: called with a function, it hands them
/// all over. A std::tuple would do, but each file that only includes such structs would pay for it
/// with up to a second of compiling.
template <class... Fields>
constexpr auto fieldList(Fields... fields) {
  return [=](auto&& use) { return use(fields...); };
}

}  // namespace base
