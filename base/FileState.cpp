#include "base/FileState.h"

#include <sys/stat.h>

#include "base/Format.h"

namespace base {

std::string fileState(const std::filesystem::path& path) {
  struct stat facts {};
  if (::stat(path.c_str(), &facts) != 0) return {};
  return format("%lu %ld %ld.%09ld", facts.st_ino, facts.st_size, facts.st_ctim.tv_sec,
                facts.st_ctim.tv_nsec);
}

}  // namespace base
