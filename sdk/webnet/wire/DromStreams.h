#pragma once

#include <optional>

#include "base/Text.h"
#include "sdk/tagged/DromErrors.h"
#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

/// The tagged format as the web view library's servers speak it. A field that is a std::optional is
/// left out while it is empty.
namespace webnet {

using qelkel::Bytes;

/// A field of the tagged format that also knows its name, for description().
template <class S, class T>
struct NamedField : qelkel::Field<S, T> {
  const char* name;
};
template <class S, class T>
constexpr NamedField<S, T> required(int tag, const char* name, T S::*member) {
  return {qelkel::required(tag, member), name};
}
template <class S, class T>
constexpr NamedField<S, T> optional(int tag, const char* name, T S::*member) {
  return {qelkel::optional(tag, member), name};
}

template <qelkel::Struct S, class Visit>
void forEachField(Visit visit) {
  S::fields()([&](const auto&... field) { (visit(field), ...); });
}

/// Reads in the strict mode: a field is present only when the very next head carries its tag. Every
/// integer width is accepted, and a repeated map key keeps its last value. Throws a
/// qelkel::DromDecodeException for damaged bytes.
class DromInputStreamV2 : private qelkel::DromInputStream {
 public:
  explicit DromInputStreamV2(std::string_view bytes) : DromInputStream(bytes) {}

  template <class T>
  void readField(T& value, int tag, bool isRequired = true) {
    if (left() > 0 && peekHead().tag == tag && peekHead().type != Type::StructEnd) {
      readPresent(value, tag);
    } else if (isRequired) {
      throw qelkel::DromDecodeRequireNotExist("GaskSerializableException");
    }
  }
  template <qelkel::Struct S>
  void unpack(S& value) {
    forEachField<S>(
        [&](const auto& field) { readField(value.*field.member, field.tag, field.required); });
  }

 private:
  using Type = qelkel::Type;

  template <std::integral T>
  void readPresent(T& value, int tag) {
    int64_t number = 0;
    read(number, tag, true);
    value = static_cast<T>(number);
  }
  void readPresent(Bytes& bytes, int tag) { read(bytes, tag, true); }
  void readPresent(std::string& text, int tag) {
    read(text, tag, true);
    if (!base::isUtf8(text)) text.clear();
  }
  template <class T>
  void readPresent(std::optional<T>& value, int tag) {
    readPresent(value.emplace(), tag);
  }
  template <class T>
  void readPresent(std::vector<T>& list, int tag) {
    for (int32_t count = enterCounted(Type::List, tag); count > 0; --count) {
      grow(sizeof(T));
      readField(list.emplace_back(), 0);
    }
  }
  template <class K, class V>
  void readPresent(std::map<K, V>& map, int tag) {
    for (int32_t count = enterCounted(Type::Map, tag); count > 0; --count) {
      grow(sizeof(K) + sizeof(V));
      K key{};
      readField(key, 0);
      readField(map[key] = V{}, 1);
    }
  }
  template <qelkel::Struct S>
  void readPresent(S& value, int tag) {
    enter(Type::StructBegin, "struct", tag, true);
    if (peekHead().type != Type::StructEnd) unpack(value);
    skipToStructEnd();
  }

  int32_t enterCounted(Type type, int tag) {
    enter(type, "container", tag, true);
    int32_t count = 0;
    readField(count, 0);
    return count;
  }
};

class DromOutputStreamV2 : private qelkel::DromOutputStream {
 public:
  using DromOutputStream::bytes;

  template <class T>
  void writeField(const T& value, int tag) {
    write(value, tag);
  }
  template <class T>
  void writeField(const std::optional<T>& value, int tag) {
    if (value) writeField(*value, tag);
  }
  template <class T>
  void writeField(const std::vector<T>& list, int tag) {
    writeHead(qelkel::Type::List, tag);
    write(list.size(), 0);
    for (const T& element : list) writeField(element, 0);
  }
  template <qelkel::Struct S>
  void writeField(const S& value, int tag) {
    writeHead(qelkel::Type::StructBegin, tag);
    pack(value);
    writeHead(qelkel::Type::StructEnd, 0);
  }
  template <qelkel::Struct S>
  void pack(const S& value) {
    forEachField<S>([&](const auto& field) { writeField(value.*field.member, field.tag); });
  }
};

/// A structure's fields alone: also its archived form.
template <qelkel::Struct S>
std::string toData(const S& value) {
  DromOutputStreamV2 stream;
  stream.pack(value);
  return stream.bytes();
}

/// nullopt for empty or damaged bytes.
template <qelkel::Struct S>
std::optional<S> fromData(std::string_view bytes) {
  if (bytes.empty()) return std::nullopt;
  try {
    S value;
    DromInputStreamV2(bytes).unpack(value);
    return value;
  } catch (const qelkel::DromException&) {
    return std::nullopt;
  }
}

/// For debugging: a line for each field, nested structures four spaces deeper.
template <class T>
std::string description(const T& value, size_t depth = 0) {
  if constexpr (qelkel::Struct<T>) {
    const std::string indent(4 * depth, ' ');
    std::string text = '\r' + indent + "{\r";
    forEachField<T>([&](const auto& field) {
      text += indent + "    drom_" + field.name + ": ";
      text += description(value.*field.member, depth + 1) + '\r';
    });
    return text + indent + "}\r";
  } else if constexpr (std::is_same_v<T, Bytes>) {
    return '<' + base::toHex(value) + '>';
  } else if constexpr (std::is_same_v<T, std::string>) {
    return value;
  } else if constexpr (std::is_integral_v<T>) {
    return std::to_string(value);
  } else if constexpr (requires { value.has_value(); }) {
    return value ? description(*value, depth) : "(null)";
  } else if constexpr (requires { value.second; }) {
    return description(value.first, depth) + " = " + description(value.second, depth);
  } else {
    std::string text;
    for (const auto& each : value) text += (text.empty() ? "" : ", ") + description(each, depth);
    return '(' + text + ')';
  }
}

}  // namespace webnet
