#pragma once

#include "sdk/tagged/UniPacket.h"
#include "sdk/webnet/wire/DromStreams.h"

namespace webnet {

/// The request envelope: one call of a servant's function, or its response. Each name holds one
/// typed value. Decoding never throws. A value.
class UniPacket {
 public:
  qelgask::RequestPacket head;

  template <qelkel::Struct S>
  void putObjectAttr(const std::string& name, const S& value) {
    put(name, S::kTypeName, value);
  }
  /// Whatever type name it was stored under; nullopt when absent or damaged.
  template <qelkel::Struct S>
  std::optional<S> getObjectAttr(const std::string& name) const {
    return get<S>(name, {});
  }

  void setReturnCode(int32_t code) { put("", "int32", code); }
  /// 0 when absent.
  int32_t returnCode() const { return get<int32_t>("", "int32").value_or(0); }

  std::string toData() const;
  static std::optional<UniPacket> fromData(std::string_view bytes);
  /// The envelopes of a body, in order. A damaged one is left out; a broken length ends the list.
  static std::vector<UniPacket> split(std::string_view body);

 private:
  template <class T>
  void put(const std::string& name, const std::string& type, const T& value) {
    DromOutputStreamV2 stream;
    stream.writeField(value, 0);
    attributes_[name] = {{type, stream.bytes()}};
  }

  template <class T>
  std::optional<T> get(const std::string& name, std::string_view type) const {
    try {
      T value{};
      DromInputStreamV2(attrValue(name, type)).readField(value, 0);
      return value;
    } catch (const qelkel::DromException&) {
      return std::nullopt;
    }
  }
  /// Empty unless the name holds exactly one value, of the type if one is given.
  std::string_view attrValue(const std::string& name, std::string_view type) const;

  std::map<std::string, std::map<std::string, Bytes>> attributes_;
};

}  // namespace webnet
