#include "base/CopyFile.h"

namespace base {

/// When the disk fills up behind the first 2 GB, or has no sendfile(), the library's own copy ends
/// there and reports success.
bool copyFile(const std::filesystem::path& from, const std::filesystem::path& to) {
  namespace fs = std::filesystem;
  std::error_code failed;
  const uintmax_t size = fs::file_size(from, failed);  // before, since a log may grow meanwhile
  if (!failed) fs::copy_file(from, to, fs::copy_options::overwrite_existing, failed);
  return !failed && fs::file_size(to, failed) >= size && !failed;
}

}  // namespace base
