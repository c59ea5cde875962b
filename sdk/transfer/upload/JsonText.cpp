#include "sdk/transfer/upload/JsonText.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/Format.h"

namespace upload {
namespace {

std::string jsonString(std::string_view text) {
  std::string result = "\"";
  for (const char c : text) {
    switch (c) {
      case '"':
        result += "\\\"";
        break;
      case '\\':
        result += "\\\\";
        break;
      case '\b':
        result += "\\b";
        break;
      case '\f':
        result += "\\f";
        break;
      case '\n':
        result += "\\n";
        break;
      case '\r':
        result += "\\r";
        break;
      case '\t':
        result += "\\t";
        break;
      default:
        if (static_cast<unsigned char>(c) < 0x20) {
          result += base::format("\\u%04x", c);
        } else {
          result += c;
        }
    }
  }
  return result + "\"";
}

}  // namespace

JsonObject& JsonObject::set(const std::string& key, std::string_view text) {
  return setJson(key, jsonString(text));
}
JsonObject& JsonObject::set(const std::string& key, int64_t number) {
  return setJson(key, std::to_string(number));
}
JsonObject& JsonObject::setJson(const std::string& key, std::string json) {
  members_[key] = std::move(json);
  return *this;
}

std::string JsonObject::text() const {
  std::string text = "{";
  for (const auto& [key, value] : members_) {
    if (text.size() > 1) text += ", ";
    text += jsonString(key) + ": " + value;
  }
  return text + "}";
}

std::string jsonArray(const std::vector<std::string>& elements) {
  std::string text = "[";
  for (const std::string& element : elements) {
    if (text.size() > 1) text += ", ";
    text += element;
  }
  return text + "]";
}

// With its closing zero, so that anything behind the value is an error.
JsonReader::JsonReader(const std::string& text)
    : root_(cJSON_ParseWithLengthOpts(text.c_str(), text.size() + 1, nullptr, 1)) {}
JsonReader::~JsonReader() {
  cJSON_Delete(root_);
}

JsonReader::Value JsonReader::Value::operator[](const char* key) const {
  return Value(cJSON_GetObjectItemCaseSensitive(json_, key));
}

std::string JsonReader::Value::text() const {
  const char* const text = cJSON_GetStringValue(json_);
  return text ? text : "";
}

int64_t JsonReader::Value::number() const {
  constexpr double kMost = 9.2e18;
  const double value = cJSON_IsNumber(json_) ? json_->valuedouble : 0;
  return static_cast<int64_t>(std::clamp(std::isnan(value) ? 0 : value, -kMost, kMost));
}

int32_t JsonReader::Value::number32() const {
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<int64_t>(number(), Limits::min(), Limits::max()));
}

std::vector<JsonReader::Value> JsonReader::Value::elements() const {
  std::vector<Value> all;
  if (!cJSON_IsArray(json_)) return all;
  for (const cJSON* each = json_->child; each; each = each->next) all.emplace_back(each);
  return all;
}

}  // namespace upload
