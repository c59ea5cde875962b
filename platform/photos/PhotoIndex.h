#pragma once

#include <map>

#include "base/ExpendableDatabase.h"
#include "platform/photos/Asset.h"

namespace platform::photos {

/// What the files of the photo folder say about themselves, kept so that a later start reads no
/// content. Only a cache: when it is lost or cannot be written, the files are read again and the
/// assets are the same. For one thread at a time.
class PhotoIndex {
 public:
  using Entries = std::map<FileVersion, KnownFile>;

  explicit PhotoIndex(std::filesystem::path path);

  Entries load();
  void update(const Entries& added, const std::vector<FileVersion>& removed);

 private:
  base::ExpendableDatabase database_;
};

}  // namespace platform::photos
