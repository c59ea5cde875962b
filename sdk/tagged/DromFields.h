#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

/// How the tagged format sees C++ values. A struct that travels lists its fields once:
///
///   struct TokenInfo {
///     int32_t type = -1;
///     Bytes token;
///     static constexpr auto fields() {
///       return base::fieldList(optional(0, &TokenInfo::type), optional(1, &TokenInfo::token));
///     }
///   };
///
/// in ascending order of tags. One that travels in an attribute envelope also has a kTypeName.
namespace qelkel {

/// Bytes as opposed to text: the two travel in different forms. A std::string in every other way.
class Bytes : public std::string {
 public:
  Bytes() = default;
  Bytes(std::string bytes) : std::string(std::move(bytes)) {}
  explicit Bytes(std::string_view bytes) : std::string(bytes) {}
  using std::string::string;
};

template <class S, class T>
struct Field {
  int tag;
  T S::*member;
  bool required;
};

/// Reading fails without it.
template <class S, class T>
constexpr Field<S, T> required(int tag, T S::*member) {
  return {tag, member, true};
}
/// Keeps its default when it is absent.
template <class S, class T>
constexpr Field<S, T> optional(int tag, T S::*member) {
  return {tag, member, false};
}

template <class T>
concept Struct = requires {
  T::fields();
};

enum class Type : uint8_t {
  Int8 = 0,
  Int16 = 1,
  Int32 = 2,
  Int64 = 3,
  Float = 4,
  Double = 5,
  String1 = 6,
  String4 = 7,
  Map = 8,
  List = 9,
  StructBegin = 10,
  StructEnd = 11,
  Zero = 12,
  SimpleList = 13,
};

/// The longest text either side accepts.
inline constexpr size_t kTextLimit = 104'857'600;

}  // namespace qelkel
