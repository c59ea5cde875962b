#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct cJSON;

namespace upload {

/// Writes JSON in the one text form that the upload service and the task ids rely on: members in
/// the order of their keys, ": " and ", " between them, whole numbers without a fraction.
class JsonObject {
 public:
  JsonObject& set(const std::string& key, std::string_view text);
  JsonObject& set(const std::string& key, int64_t number);
  /// A value that is JSON already.
  JsonObject& setJson(const std::string& key, std::string json);

  std::string text() const;

 private:
  std::map<std::string, std::string> members_;
};

std::string jsonArray(const std::vector<std::string>& elements);

/// Reads what a server sent. A member that is missing or of another kind reads as 0, empty text or
/// an empty element, and so does everything in a text that is no JSON.
class JsonReader {
 public:
  explicit JsonReader(const std::string& text);
  ~JsonReader();
  JsonReader(const JsonReader&) = delete;
  JsonReader& operator=(const JsonReader&) = delete;

  class Value {
   public:
    explicit Value(const cJSON* json) : json_(json) {}
    Value operator[](const char* key) const;
    std::string text() const;
    /// Without its fraction; what does not fit becomes the nearest that does.
    int64_t number() const;
    int32_t number32() const;
    std::vector<Value> elements() const;

   private:
    const cJSON* json_;
  };

  Value operator[](const char* key) const { return Value(root_)[key]; }

 private:
  cJSON* const root_;
};

}  // namespace upload
