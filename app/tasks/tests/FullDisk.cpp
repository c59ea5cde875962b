#include "app/tasks/tests/FullDisk.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <string>

static std::atomic<bool> isFull = false;

static bool isTaskStore(const std::string& path) {
  return path.find("/taskdb/") != std::string::npos;
}

FullDisk::FullDisk() {
  isFull = true;
}

FullDisk::~FullDisk() {
  isFull = false;
}

/// In place of the system's, for the database too.
extern "C" {
[[gnu::visibility("default")]] ssize_t write(int descriptor, const void* bytes, size_t size) {
  if (isFull) {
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
  if (isFull && isTaskStore(path)) facts->f_bavail = 0;
  return result;
}
}
