#include "app/services/tasks/tests/FullDisk.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <string>

static constexpr uint64_t kPlenty = UINT64_MAX;
static std::atomic<uint64_t> room = kPlenty;

static bool isTaskStore(const std::string& path) {
  return path.find("/taskdb/") != std::string::npos;
}

FullDisk::FullDisk() {
  room = 0;
}

void FullDisk::makeRoom(uint64_t bytes) {
  room = bytes;
}

FullDisk::~FullDisk() {
  room = kPlenty;
}

/// In place of the system's, for the database too.
extern "C" {
[[gnu::visibility("default")]] ssize_t write(int descriptor, const void* bytes, size_t size) {
  if (room == 0) {
    std::error_code failed;
    const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
    if (isTaskStore(std::filesystem::read_symlink(link, failed).string())) {
      errno = ENOSPC;
      return -1;
    }
  }
  return ::syscall(SYS_write, descriptor, bytes, size);
}
[[gnu::visibility("default")]] int statvfs(const char* path, struct statvfs* facts) noexcept {
  const int folder = ::open(path, O_PATH);
  const int result = ::fstatvfs(folder, facts);
  ::close(folder);
  if (room != kPlenty && isTaskStore(path)) facts->f_bavail = room / facts->f_frsize;
  return result;
}
}
