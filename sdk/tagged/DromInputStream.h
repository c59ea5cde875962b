#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "sdk/tagged/DromFields.h"

namespace qelkel {

/// Reads the tagged format from bytes that it borrows. Fields are asked for in ascending order of
/// tags; those that nobody asks for are skipped. An absent field keeps the target as it was, or
/// throws when it is required; damaged bytes throw a DromDecodeException.
class DromInputStream {
 public:
  explicit DromInputStream(std::string_view bytes) : bytes_(bytes) {}

  template <std::integral T>
  void read(T& value, int tag, bool required) {
    // An unsigned number travels as the next wider signed one.
    constexpr int width = std::is_same_v<T, bool> ? 0
                          : std::is_signed_v<T>   ? log2(sizeof(T))
                          : sizeof(T) < 8         ? log2(sizeof(T)) + 1
                                                  : 3;
    int64_t number = 0;
    if (readInteger(number, width, tag, required)) value = static_cast<T>(number);
  }
  void read(float& value, int tag, bool required);
  void read(double& value, int tag, bool required);
  void read(std::string& text, int tag, bool required);
  void read(Bytes& bytes, int tag, bool required);

  template <class K, class V>
  void read(std::map<K, V>& map, int tag, bool required) {
    if (!enter(Type::Map, "map", tag, required)) return;
    const Nesting nesting(*this);
    map.clear();
    for (int32_t left = readCount("invalid map, tag: %d, size: %d", tag); left > 0; --left) {
      grow(sizeof(K) + sizeof(V));
      K key{};
      V value{};
      read(key, 0, true);
      read(value, 1, true);
      map.emplace(std::move(key), std::move(value));
    }
  }
  template <class T>
  void read(std::vector<T>& list, int tag, bool required) {
    if (!enter(Type::List, "vector", tag, required)) return;
    const Nesting nesting(*this);
    const int32_t count = readCount("invalid size, tag: %d, type: 9, size: %d", tag);
    list.clear();
    // Every element takes at least a byte, whatever the count promises.
    list.reserve(std::min<size_t>(static_cast<size_t>(count), left() / sizeof(T) + 1));
    for (int32_t i = 0; i < count; ++i) {
      grow(sizeof(T));
      read(list.emplace_back(), 0, true);
    }
  }
  template <Struct S>
  void read(S& value, int tag, bool required) {
    if (!enter(Type::StructBegin, "struct", tag, required)) return;
    const Nesting nesting(*this);
    readFields(value);
    skipToStructEnd();
  }

  /// The fields alone, as a whole message begins. Fields that are absent get their defaults.
  template <Struct S>
  void readFields(S& value) {
    value = S{};
    S::fields()(
        [&](const auto&... field) { (read(value.*field.member, field.tag, field.required), ...); });
  }

  /// Stands before the field with the tag afterwards, or answers that this struct has none.
  bool skipToTag(int tag);
  void skipToStructEnd();

 protected:
  struct Head {
    Type type;
    int tag;
    size_t size;
  };
  /// Bounds how deep structs, lists and maps lie in one another.
  class Nesting {
   public:
    explicit Nesting(DromInputStream& stream);
    ~Nesting() { --stream_.depth_; }

   private:
    DromInputStream& stream_;
  };

  static constexpr const char* kAbsent = "require field not exist, tag: %d";

  static constexpr int log2(size_t size) {
    return size == 1 ? 0 : size == 2 ? 1 : size == 4 ? 2 : 3;
  }

  size_t left() const { return bytes_.size() - at_; }
  Head peekHead() const;
  /// Consumes the head of the field; none when it is absent.
  bool takeHead(int tag, bool required, Type& type, const char* absent = kAbsent);
  bool enter(Type wanted, const char* name, int tag, bool required);
  bool readInteger(int64_t& value, int width, int tag, bool required);
  int32_t readCount(const char* complaint, int tag);
  int64_t takeInteger(Type type);
  std::string_view take(size_t size);
  /// Counts what elements take in memory: much more than their bytes. Throws when it is too much.
  void grow(size_t size);
  template <class T>
  T takeNumber();
  void skipField(Type type);
  void skipFields(int64_t count);

 private:
  std::string_view bytes_;
  size_t at_ = 0;
  int depth_ = 0;
  size_t grown_ = 0;
};

}  // namespace qelkel
