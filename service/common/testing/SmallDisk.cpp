#include "service/common/testing/SmallDisk.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

static std::atomic<uint64_t> most = UINT64_MAX;

/// In place of the system's.
extern "C" [[gnu::visibility("default")]] int statvfs(const char* path,
                                                      struct statvfs* facts) noexcept {
  const int folder = ::open(path, O_PATH | O_CLOEXEC);
  const int result = ::fstatvfs(folder, facts);
  ::close(folder);
  if (result == 0) facts->f_bavail = std::min(facts->f_bavail, most / facts->f_frsize);
  return result;
}

namespace service {

SmallDisk::SmallDisk(uint64_t available) {
  most = available;
}

SmallDisk::~SmallDisk() {
  most = UINT64_MAX;
}

}  // namespace service
