#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace base {

/// What differs from one cloud to the next: hosts, ports, public keys, product numbers. The service
/// writes the file at its first start, the client reads it; nothing of the kind is built in. A line
/// is "name = value"; names are dotted, such as "access.port". Bytes stand in base64.
class Deployment {
 public:
  /// nullopt when there is no such file: then say so to the user.
  static std::optional<Deployment> load(const std::filesystem::path& path = defaultPath());
  /// The file that ZELVAR_DEPLOYMENT names, else one in the user's data folder.
  static std::filesystem::path defaultPath();
  [[nodiscard]] bool save(const std::filesystem::path& path = defaultPath()) const;

  /// Empty or 0 when missing.
  std::string text(std::string_view name) const;
  int64_t number(std::string_view name) const;
  std::string bytes(std::string_view name) const;
  bool has(std::string_view name) const { return values_.contains(name); }

  void setText(const std::string& name, std::string value);
  void setNumber(const std::string& name, int64_t value);
  void setBytes(const std::string& name, std::string_view value);

 private:
  std::map<std::string, std::string, std::less<>> values_;
};

}  // namespace base
