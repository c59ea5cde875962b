#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace service {

/// Signs what clients carry back to the service, with a secret made at the first start, so that the
/// service has to remember none of it. Any thread.
class Signer {
 public:
  explicit Signer(const std::filesystem::path& secretFile);

  /// The text behind its signature. `purpose` keeps one kind from being shown as another.
  std::string seal(std::string_view purpose, std::string_view text) const;
  /// None when nobody here has signed it for this purpose.
  std::optional<std::string> open(std::string_view purpose, std::string_view sealed) const;

 private:
  std::string signature(std::string_view purpose, std::string_view text) const;
  std::string secret_;
};

}  // namespace service
