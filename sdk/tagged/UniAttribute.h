#pragma once

#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "sdk/tagged/DromInputStream.h"
#include "sdk/tagged/DromOutputStream.h"

namespace qelgask {

inline const std::string STATUS_RESULT_CODE = "STATUS_RESULT_CODE";
inline const std::string STATUS_RESULT_DESC = "STATUS_RESULT_DESC";

/// Named values, each with the name of its type: what rides beside a message's own fields.
class UniAttribute {
 public:
  bool empty() const { return values_.empty(); }
  bool contains(const std::string& name) const { return values_.contains(name); }
  std::vector<std::string> names() const;

  template <class T>
  void put(const std::string& name, const T& value) {
    qelkel::DromOutputStream stream;
    stream.write(value, 0);
    values_[name][typeName<T>()] = std::move(stream).bytes();
  }

  /// Throws std::runtime_error when there is no such value of the type, and what the codec throws.
  template <class T>
  void get(const std::string& name, T& value) const {
    qelkel::DromInputStream(find(name, typeName<T>())).read(value, 0, true);
  }

  std::string encode() const;
  /// Throws what the codec throws; the values are then undefined.
  void decode(std::string_view bytes);

 private:
  template <class T>
  static std::string typeName() {
    if constexpr (std::is_same_v<T, std::string>) {
      return "string";
    } else if constexpr (std::is_same_v<T, int32_t>) {
      return "int32";
    } else if constexpr (std::is_same_v<T, int64_t>) {
      return "int64";
    } else if constexpr (std::is_same_v<T, qelkel::Bytes>) {
      return "list<char>";
    } else {
      return std::string(T::kTypeName);
    }
  }
  const std::string& find(const std::string& name, const std::string& type) const;

  std::map<std::string, std::map<std::string, qelkel::Bytes>> values_;
};

}  // namespace qelgask
