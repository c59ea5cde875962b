#pragma once

#include <google/protobuf/message_lite.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/cloud/net/Items.h"

namespace cloud::testing {

/// The fields of a message as they stand on the wire: "1:'text' 2:5". Knows no schema, so it shows
/// a wrong number or an absent field.
std::string fieldsOf(const std::string& bytes);

/// Writes a message by numbers and values.
class Fields {
 public:
  Fields& add(int number, uint64_t value);
  Fields& add(int number, const std::string& bytes);
  Fields& add(int number, const Fields& message) { return add(number, message.bytes_); }
  operator std::string() const { return bytes_; }

 private:
  std::string bytes_;
};

/// Stands for the caller of a service: takes whatever it is called back with, and writes it down.
class Said {
 public:
  template <class... Values>
  void operator()(const Values&... values) const {
    std::string line;
    ((line += (line.empty() ? "" : " ") + show(values)), ...);
    lines_->push_back(line);
  }
  const std::vector<std::string>& lines() const { return *lines_; }

 private:
  static std::string show(bool value) { return value ? "true" : "false"; }
  template <std::integral Number>
  static std::string show(Number value) {
    return std::to_string(value);
  }
  static std::string show(const std::string& value) { return "'" + value + "'"; }
  static std::string show(const google::protobuf::MessageLite& message) {
    return "{" + fieldsOf(message.SerializeAsString()) + "}";
  }
  template <class Value>
  static std::string show(const Value* value) {
    return value ? show(*value) : "none";
  }
  template <class Value>
  static std::string show(const std::shared_ptr<Value>& value) {
    return show(value.get());
  }
  template <class Item>
  static std::string show(const std::vector<Item>& items) {
    std::string text;
    for (const Item& item : items) text += (text.empty() ? "" : ", ") + show(item);
    return "[" + text + "]";
  }

  const std::shared_ptr<std::vector<std::string>> lines_ =
      std::make_shared<std::vector<std::string>>();
};

/// One service that takes one request: what is sent, and what the caller hears, without the code,
/// when it succeeds, when the service refuses and when there is no response to read.
struct ServiceCase {
  const char* name;
  std::function<void(const Said&)> call;
  const char* command;
  std::string request;
  std::string response;
  const char* success;
  const char* refused;
  const char* unread;
};

void checkServices(const std::vector<ServiceCase>& cases);

}  // namespace cloud::testing
