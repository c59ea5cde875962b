#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"

namespace service {

/// The folder with all whole contents, one file for each SHA-1, and with those still arriving. A
/// content appears in one step. Any thread.
class ContentStore {
 public:
  explicit ContentStore(std::filesystem::path folder);

  /// None when it is not there whole.
  std::optional<int64_t> size(std::string_view sha1) const;
  std::optional<base::File> open(std::string_view sha1) const;
  std::filesystem::path path(std::string_view sha1) const;

  /// False when the disk refuses.
  bool add(std::string_view sha1, std::string_view bytes);

  /// Where a content grows until it is whole, and what makes it one.
  std::filesystem::path arrivingPath(std::string_view name) const;
  bool acceptArrived(std::string_view name, std::string_view sha1);

  const std::filesystem::path& folder() const { return folder_; }

 private:
  const std::filesystem::path folder_;
};

}  // namespace service
