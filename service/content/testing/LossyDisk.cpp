#include "service/content/testing/LossyDisk.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <mutex>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <utility>

#include "base/Files.h"

namespace service {
namespace {

namespace fs = std::filesystem;

constexpr size_t kPage = 4096;

/// The system gives the number of a removed file to the next one, but not its time of birth.
using Id = std::tuple<uint64_t, int64_t, uint32_t>;

struct Disk {
  struct File {
    std::string synced;
    std::set<size_t> unsynced;  // pages
  };
  std::mt19937 random;
  int failing = 0;
  std::string failingName;  // or all
  bool ignoresAll = false;
  std::map<Id, File> files;
  std::map<Id, std::map<std::string, Id>> folders;  // as synced

  bool coin() { return random() % 2 == 0; }
};

std::recursive_mutex mutex;
std::optional<Disk> disk;

std::optional<Id> idOf(int folder, const char* path, uint16_t kind) {
  struct statx facts {};
  const int flags = AT_EMPTY_PATH | AT_SYMLINK_NOFOLLOW;
  if (::statx(folder, path, flags, STATX_TYPE | STATX_INO | STATX_BTIME, &facts) != 0 ||
      (facts.stx_mode & S_IFMT) != kind) {
    return std::nullopt;
  }
  return Id(facts.stx_ino, facts.stx_btime.tv_sec, facts.stx_btime.tv_nsec);
}

std::map<std::string, Id> list(const fs::path& folder) {
  std::map<std::string, Id> names;
  for (const auto& each : fs::directory_iterator(folder)) {
    const auto id = idOf(AT_FDCWD, each.path().c_str(), each.is_directory() ? S_IFDIR : S_IFREG);
    if (id) names.emplace(each.path().filename(), *id);
  }
  return names;
}

void noteWrite(int descriptor, int64_t offset, ssize_t count) {
  const std::lock_guard lock(mutex);
  if (!disk || count <= 0) return;
  const auto id = idOf(descriptor, "", S_IFREG);
  if (!id) return;
  const auto end = static_cast<size_t>(offset + count);
  for (size_t page = static_cast<size_t>(offset) / kPage; page * kPage < end; ++page)
    disk->files[*id].unsynced.insert(page);
}

void copyPage(const std::string& from, size_t page, std::string& to) {
  const size_t at = page * kPage;
  if (at >= from.size()) return;
  const std::string bytes = from.substr(at, kPage);
  if (to.size() < at + bytes.size()) to.resize(at + bytes.size());
  to.replace(at, bytes.size(), bytes);
}

bool ignoresAll() {
  const std::lock_guard lock(mutex);
  return disk && disk->ignoresAll;
}

ssize_t writeAt(int descriptor, const void* bytes, size_t size, int64_t offset) {
  if (ignoresAll()) return static_cast<ssize_t>(size);
  const ssize_t count = ::syscall(SYS_pwrite64, descriptor, bytes, size, offset);
  noteWrite(descriptor, offset, count);
  return count;
}

int truncate(int descriptor, int64_t size) {
  return ignoresAll() ? 0 : static_cast<int>(::syscall(SYS_ftruncate, descriptor, size));
}

int sync(int descriptor) {
  const std::lock_guard lock(mutex);
  if (!disk) return static_cast<int>(::syscall(SYS_fsync, descriptor));
  if (disk->ignoresAll) return 0;
  const fs::path open = "/proc/self/fd/" + std::to_string(descriptor);
  if (const auto folder = idOf(descriptor, "", S_IFDIR)) {
    disk->folders[*folder] = list(fs::read_symlink(open));
    return 0;
  }
  const auto id = idOf(descriptor, "", S_IFREG);
  if (!id) return 0;
  Disk::File& file = disk->files[*id];
  const std::set<size_t> pages = std::exchange(file.unsynced, {});
  const std::string& name = disk->failingName;
  if (disk->failing > 0 && (name.empty() || fs::read_symlink(open).filename() == name)) {
    --disk->failing;
    errno = EIO;
    return -1;
  }
  const auto now = base::File::open(open, base::FileMode::read);
  if (!now) return 0;
  file.synced.resize(static_cast<size_t>(now->size()));
  for (const size_t page : pages) {
    const size_t at = page * kPage;
    if (at >= file.synced.size()) break;
    (void)now->readAt(static_cast<int64_t>(at), file.synced.data() + at,
                      std::min(kPage, file.synced.size() - at));
  }
  return 0;
}

void copySurvivors(const fs::path& from, const fs::path& to) {
  fs::create_directories(to);
  const auto now = list(from);
  const auto synced = disk->folders[*idOf(AT_FDCWD, from.c_str(), S_IFDIR)];
  std::map<std::string, Id> names = now;
  names.insert(synced.begin(), synced.end());
  for (const auto& [name, any] : names) {
    const auto next = now.find(name);
    const auto before = synced.find(name);
    const bool isSame = next != now.end() && before != synced.end() && *next == *before;
    const auto left = isSame || disk->coin() ? next : now.end();
    if (left != now.end() && fs::is_directory(from / name)) {
      copySurvivors(from / name, to / name);
      continue;
    }
    if (left == now.end() && before == synced.end()) continue;
    const Disk::File& file = disk->files[left != now.end() ? left->second : before->second];
    std::string bytes = file.synced;
    if (left != now.end()) {
      const std::string current = base::readFile(from / name).value_or("");
      for (const size_t page : file.unsynced) {
        if (disk->coin()) copyPage(current, page, bytes);
      }
    }
    (void)base::replaceFile(to / name, bytes, base::Durable::process);
    disk->files[*idOf(AT_FDCWD, (to / name).c_str(), S_IFREG)] = {std::move(bytes), {}};
  }
  disk->folders[*idOf(AT_FDCWD, to.c_str(), S_IFDIR)] = list(to);
}

}  // namespace

LossyDisk::LossyDisk(uint32_t seed) {
  const std::lock_guard lock(mutex);
  disk.emplace().random.seed(seed);
}

LossyDisk::~LossyDisk() {
  const std::lock_guard lock(mutex);
  disk.reset();
}

void LossyDisk::failSyncs(int count, const std::string& name) {
  const std::lock_guard lock(mutex);
  disk->failing = count;
  disk->failingName = name;
}

void LossyDisk::kill(const std::function<void()>& close) {
  const auto set = [](bool ignoresAll) {
    const std::lock_guard lock(mutex);
    disk->ignoresAll = ignoresAll;
  };
  set(true);
  close();
  set(false);
}

void LossyDisk::cutPower(const fs::path& folder, const fs::path& to) {
  const std::lock_guard lock(mutex);
  copySurvivors(folder, to);
}

}  // namespace service

/// In place of the system's, for the database too.
extern "C" {
[[gnu::visibility("default")]] ssize_t pwrite64(int descriptor, const void* bytes, size_t size,
                                                off64_t offset) {
  return service::writeAt(descriptor, bytes, size, offset);
}
[[gnu::visibility("default")]] ssize_t pwrite(int descriptor, const void* bytes, size_t size,
                                              off_t offset) {
  return service::writeAt(descriptor, bytes, size, offset);
}
[[gnu::visibility("default")]] ssize_t write(int descriptor, const void* bytes, size_t size) {
  const ssize_t count = ::syscall(SYS_write, descriptor, bytes, size);
  const int error = errno;
  service::noteWrite(descriptor, ::lseek(descriptor, 0, SEEK_CUR) - count, count);
  errno = error;
  return count;
}
[[gnu::visibility("default")]] int ftruncate64(int descriptor, off64_t size) {
  return service::truncate(descriptor, size);
}
[[gnu::visibility("default")]] int ftruncate(int descriptor, off_t size) {
  return service::truncate(descriptor, size);
}
[[gnu::visibility("default")]] int unlink(const char* path) {
  return service::ignoresAll() ? 0 : static_cast<int>(::syscall(SYS_unlink, path));
}
[[gnu::visibility("default")]] int fsync(int descriptor) {
  return service::sync(descriptor);
}
[[gnu::visibility("default")]] int fdatasync(int descriptor) {
  return service::sync(descriptor);
}
}
