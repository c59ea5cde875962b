#pragma once

#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/Files.h"
#include "service/content/ContentJournal.h"

namespace service {

/// The folder with all whole contents, one file for each SHA-1, and with those still arriving. A
/// content appears in one step, and is on the disk when the call returns. Any thread.
class ContentStore {
 public:
  explicit ContentStore(std::filesystem::path folder);

  /// nullopt when there is no such content.
  std::optional<int64_t> size(std::string_view sha1) const;
  /// Content of another size is damaged and counts as missing.
  bool has(std::string_view sha1, int64_t size) const { return this->size(sha1) == size; }
  std::optional<base::File> open(std::string_view sha1) const;
  std::filesystem::path path(std::string_view sha1) const;

  /// False when the disk refuses.
  [[nodiscard]] bool add(std::string_view sha1, std::string_view bytes);
  /// Also removes its thumbnails.
  void remove(std::string_view sha1);

  /// Where a content grows until it is whole.
  std::filesystem::path arrivingPath(std::string_view name) const;
  /// Makes the whole, verified file that was opened at arrivingPath(name) the content. When another
  /// upload has moved it already, what lies there now is not this file and is left alone.
  [[nodiscard]] bool acceptArrived(std::string_view name, const base::File& file,
                                   std::string_view sha1);

  std::filesystem::path thumbnailPath(std::string_view sha1, int side) const;

 private:
  bool restore(std::string_view sha1, std::string_view bytes) const;
  bool sync(const ContentJournal::Contents& contents) const;

  const std::filesystem::path folder_;
  ContentJournal journal_;
  std::mutex moveMutex_;
};

}  // namespace service
