#pragma once

#include <filesystem>
#include <map>

#include "platform/photos/Asset.h"

namespace base {
class Database;
}

namespace platform::photos {

/// What the files of the photo folder say about themselves, kept so that a later start reads no
/// content. Only a cache: when it is lost or cannot be written, the files are read again and the
/// assets are the same. For one thread at a time.
class PhotoIndex {
 public:
  using Entries = std::map<FileVersion, KnownFile>;

  explicit PhotoIndex(std::filesystem::path path);
  ~PhotoIndex();

  Entries load();
  void update(const Entries& added, const std::vector<FileVersion>& removed);

 private:
  base::Database& database();

  const std::filesystem::path path_;
  std::unique_ptr<base::Database> database_;
};

}  // namespace platform::photos
