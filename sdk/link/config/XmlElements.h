#pragma once

#include <tinyxml2.h>

#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "base/Format.h"
#include "base/Log.h"
#include "base/Text.h"
#include "sdk/link/config/Serializable.h"

/// How values lie in config.xml: elements and text only, no attributes. A value that cannot be read
/// leaves its target as it was. Any thread.

template <class Value>
void insertElementToParentElement(tinyxml2::XMLElement& parent, const char* name,
                                  const Value& value, const char* item = "item");
template <class Value>
bool readElementFromParentElement(const tinyxml2::XMLElement& parent, const char* name,
                                  Value& value, const char* item = "item");

template <xml::Serializable Record>
void serializeToXml(const Record& record, tinyxml2::XMLElement& element);
template <xml::Serializable Record>
void deserializeFromXml(Record& record, const tinyxml2::XMLElement& element);

namespace xml {

template <class T>
inline constexpr bool isList = false;
template <class T>
inline constexpr bool isList<std::vector<T>> = true;
template <class T>
inline constexpr bool isMap = false;
template <class T>
inline constexpr bool isMap<std::map<std::string, T>> = true;

template <class Value>
void write(tinyxml2::XMLElement& element, const Value& value, const char* item) {
  if constexpr (Serializable<Value>) {
    serializeToXml(value, element);
  } else if constexpr (isList<Value>) {
    for (const auto& entry : value) insertElementToParentElement(element, item, entry);
  } else if constexpr (isMap<Value>) {
    for (const auto& [key, mapped] : value) {
      tinyxml2::XMLElement& pair = *element.InsertNewChildElement("pair");
      insertElementToParentElement(pair, "key", key);
      insertElementToParentElement(pair, "value", mapped);
    }
  } else if constexpr (std::is_same_v<Value, std::string>) {
    element.SetText(value.c_str());
  } else if constexpr (std::is_unsigned_v<Value> && !std::is_same_v<Value, bool>) {
    element.SetText(static_cast<unsigned>(value));
  } else {
    element.SetText(static_cast<int>(value));
  }
}

template <class Value>
bool readMap(const tinyxml2::XMLElement& element, std::map<std::string, Value>& map);

template <class Value>
bool read(const tinyxml2::XMLElement& element, Value& value, const char* item) {
  if constexpr (Serializable<Value>) {
    deserializeFromXml(value, element);
    return true;
  } else if constexpr (isList<Value>) {
    value.clear();
    for (auto* each = element.FirstChildElement(item); each;
         each = each->NextSiblingElement(item)) {
      typename Value::value_type entry{};
      // A text without characters is an entry like any other; it must not hide those behind it.
      constexpr bool isText = std::is_same_v<typename Value::value_type, std::string>;
      if (!read(*each, entry, "item") && !isText) return false;
      value.push_back(std::move(entry));
    }
    return true;
  } else if constexpr (isMap<Value>) {
    return readMap(element, value);
  } else if constexpr (std::is_same_v<Value, std::string>) {
    const char* const text = element.GetText();
    if (text) value = text;
    return text != nullptr;
  } else if constexpr (std::is_same_v<Value, bool>) {
    return element.QueryBoolText(&value) == tinyxml2::XML_SUCCESS;
  } else if constexpr (std::is_unsigned_v<Value>) {
    unsigned number = 0;
    if (element.QueryUnsignedText(&number) != tinyxml2::XML_SUCCESS) return false;
    value = static_cast<Value>(number);
    return true;
  } else {
    int number = 0;
    if (element.QueryIntText(&number) != tinyxml2::XML_SUCCESS) return false;
    value = static_cast<Value>(number);
    return true;
  }
}

/// Adds to what the map holds; the first pair that cannot be read ends it.
template <class Value>
bool readMap(const tinyxml2::XMLElement& element, std::map<std::string, Value>& map) {
  for (auto* pair = element.FirstChildElement(); pair; pair = pair->NextSiblingElement()) {
    const auto* const key = pair->FirstChildElement("key");
    const auto* const mapped = pair->FirstChildElement("value");
    if (!key || !mapped) return false;
    Value value{};
    if (!read(*mapped, value, "item") && !std::is_same_v<Value, std::string>) return false;
    map[key->GetText() ? key->GetText() : ""] = std::move(value);
  }
  return true;
}

template <class Record, class Value>
void writeField(tinyxml2::XMLElement& element, const Record& record,
                const Field<Record, Value>& field) {
  insertElementToParentElement(element, field.name, record.*field.member, field.item);
}
template <class Record>
void writeField(tinyxml2::XMLElement& element, const Record& record,
                const HexField<Record>& field) {
  insertElementToParentElement(element, field.name, base::toUpperHex(record.*field.member));
}

template <class Record, class Value>
void readField(const tinyxml2::XMLElement& element, Record& record,
               const Field<Record, Value>& field) {
  readElementFromParentElement(element, field.name, record.*field.member, field.item);
}
template <class Record>
void readField(const tinyxml2::XMLElement& element, Record& record, const HexField<Record>& field) {
  std::string text;
  if (!readElementFromParentElement(element, field.name, text)) return;
  const bool upper = text.find_first_not_of("0123456789ABCDEF") == std::string::npos;
  record.*field.member = upper ? base::fromHex(text).value_or("") : "";
}

}  // namespace xml

template <class Value>
void insertElementToParentElement(tinyxml2::XMLElement& parent, const char* name,
                                  const Value& value, const char* item) {
  xml::write(*parent.InsertNewChildElement(name), value, item);
}

template <class Value>
bool readElementFromParentElement(const tinyxml2::XMLElement& parent, const char* name,
                                  Value& value, const char* item) {
  const tinyxml2::XMLElement* const element = parent.FirstChildElement(name);
  if (!element) {
    if constexpr (std::is_same_v<Value, std::vector<std::string>>) value.clear();
  } else if (xml::read(*element, value, item)) {
    return true;
  }
  if (base::logs(base::LogLevel::debug)) {
    base::log(base::LogLevel::debug, "Config", base::format("fail to read element %s", name));
  }
  return false;
}

template <xml::Serializable Record>
void serializeToXml(const Record& record, tinyxml2::XMLElement& element) {
  Record::fields()([&](const auto&... field) { (xml::writeField(element, record, field), ...); });
}

template <xml::Serializable Record>
void deserializeFromXml(Record& record, const tinyxml2::XMLElement& element) {
  Record::fields()([&](const auto&... field) { (xml::readField(element, record, field), ...); });
  if constexpr (requires { record.afterRead(); }) record.afterRead();
}
