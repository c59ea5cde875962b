#pragma once

#include <concepts>
#include <cstdint>
#include <limits>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "sdk/tagged/DromFields.h"

namespace qelkel {

/// Writes values in the tagged format, each in its shortest form. Throws DromNotEnoughBuff when the
/// room given at the start is full.
class DromOutputStream {
 public:
  explicit DromOutputStream(size_t room = std::numeric_limits<size_t>::max()) : room_(room) {}

  void reserve(size_t size) { bytes_.reserve(size); }
  const std::string& bytes() const& { return bytes_; }
  std::string bytes() && { return std::move(bytes_); }

  template <std::integral T>
  void write(T value, int tag) {
    writeInteger(static_cast<int64_t>(value), tag);
  }
  void write(float value, int tag);
  void write(double value, int tag);
  void write(const std::string& text, int tag);
  void write(const Bytes& bytes, int tag);

  template <class K, class V>
  void write(const std::map<K, V>& map, int tag) {
    writeHead(Type::Map, tag);
    writeInteger(static_cast<int64_t>(map.size()), 0);
    for (const auto& [key, value] : map) {
      write(key, 0);
      write(value, 1);
    }
  }
  template <class T>
  void write(const std::vector<T>& list, int tag) {
    writeHead(Type::List, tag);
    writeInteger(static_cast<int64_t>(list.size()), 0);
    for (const T& element : list) write(element, 0);
  }
  template <Struct S>
  void write(const S& value, int tag) {
    writeHead(Type::StructBegin, tag);
    writeFields(value);
    writeHead(Type::StructEnd, 0);
  }

  /// The fields alone, as a whole message begins.
  template <Struct S>
  void writeFields(const S& value) {
    S::fields()([&](const auto&... field) { (write(value.*field.member, field.tag), ...); });
  }

 protected:
  void writeHead(Type type, int tag);

 private:
  void writeInteger(int64_t value, int tag);
  void append(std::string_view bytes);

  std::string bytes_;
  const size_t room_;
};

}  // namespace qelkel
