#include "sdk/tagged/UniAttribute.h"

namespace qelgask {

std::vector<std::string> UniAttribute::names() const {
  std::vector<std::string> names;
  for (const auto& [name, values] : values_) names.push_back(name);
  return names;
}

const std::string& UniAttribute::find(const std::string& name, const std::string& type) const {
  const auto named = values_.find(name);
  if (named == values_.end()) {
    throw std::runtime_error("UniAttribute not found key:" + name + ",type:" + type);
  }
  const auto& values = named->second;
  if (const auto typed = values.find(type); typed != values.end()) return typed->second;
  // A question mark in a type's name means that its sender did not know it.
  if (!values.empty() && values.begin()->first.find('?') != std::string::npos) {
    return values.begin()->second;
  }
  throw std::runtime_error("UniAttribute type match fail,key:" + name + ",type:" + type + "," +
                           (values.empty() ? "" : "may be:" + values.begin()->first));
}

std::string UniAttribute::encode() const {
  qelkel::DromOutputStream stream;
  stream.write(values_, 0);
  return std::move(stream).bytes();
}

void UniAttribute::decode(std::string_view bytes) {
  qelkel::DromInputStream(bytes).read(values_, 0, true);
}

}  // namespace qelgask
