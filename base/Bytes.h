#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace base {

enum class ByteOrder { big, little };

/// Reads outside data without ever leaving it. After the first read past the end the reader has
/// failed: everything reads as 0 or empty, and ok() stays false.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes, ByteOrder order = ByteOrder::big)
      : rest_(bytes), order_(order) {}

  bool ok() const { return ok_; }
  bool atEnd() const { return rest_.empty(); }
  size_t left() const { return rest_.size(); }
  std::string_view rest() const { return rest_; }

  /// An integer or a floating-point number: read<uint16_t>().
  template <class T>
  T read() {
    const std::string_view bytes = take(sizeof(T));
    if (bytes.empty()) return T{};
    return numberAt<T>(bytes.data(), order_);
  }

  /// A view into the data; empty when less is left.
  std::string_view take(size_t size) {
    if (!ok_ || size > rest_.size()) {
      fail();
      return {};
    }
    const std::string_view bytes = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return bytes;
  }
  void skip(size_t size) { take(size); }

  /// Bytes behind their own length: takeCounted<uint16_t>().
  template <class Length>
  std::string_view takeCounted() {
    return take(read<Length>());
  }

  void fail() {
    ok_ = false;
    rest_ = {};
  }

  template <class T>
  static T numberAt(const char* bytes, ByteOrder order) {
    static_assert(std::is_arithmetic_v<T>);
    char copy[sizeof(T)];
    const bool asStored =
        (order == ByteOrder::little) == (std::endian::native == std::endian::little);
    for (size_t i = 0; i < sizeof(T); ++i) copy[i] = bytes[asStored ? i : sizeof(T) - 1 - i];
    T number;
    std::memcpy(&number, copy, sizeof(T));
    return number;
  }

 private:
  std::string_view rest_;
  ByteOrder order_;
  bool ok_ = true;
};

/// Builds bytes piece by piece.
class ByteWriter {
 public:
  explicit ByteWriter(ByteOrder order = ByteOrder::big) : order_(order) {}

  template <class T>
  ByteWriter& write(std::type_identity_t<T> number) {
    const char* const raw = reinterpret_cast<const char*>(&number);
    const T ordered = ByteReader::numberAt<T>(raw, order_);
    bytes_.append(reinterpret_cast<const char*>(&ordered), sizeof(T));
    return *this;
  }
  ByteWriter& write(std::string_view bytes) {
    bytes_.append(bytes);
    return *this;
  }
  template <class Length>
  ByteWriter& writeCounted(std::string_view bytes) {
    write<Length>(static_cast<Length>(bytes.size()));
    return write(bytes);
  }

  size_t size() const { return bytes_.size(); }
  const std::string& bytes() const& { return bytes_; }
  std::string bytes() && { return std::move(bytes_); }

 private:
  std::string bytes_;
  ByteOrder order_;
};

}  // namespace base
