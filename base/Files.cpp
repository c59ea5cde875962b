#include "base/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>

namespace base {
namespace {

/// For more at once the system looks for large pieces of free memory. Where it has only small ones
/// left, that takes ten times as long as the writing.
constexpr size_t kMostWritten = 128 << 10;

/// Repeats a read or write until the size is done or the end is reached; none on an error.
template <class Step>
std::optional<size_t> transfer(size_t size, Step step) {
  size_t done = 0;
  while (done < size) {
    const ssize_t count = step(done);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return std::nullopt;
    if (count == 0) break;
    done += static_cast<size_t>(count);
  }
  return done;
}

}  // namespace

std::optional<File> File::open(const std::filesystem::path& path, FileMode mode) {
  const int flags = mode == FileMode::read     ? O_RDONLY
                    : mode == FileMode::write  ? O_WRONLY | O_CREAT | O_TRUNC
                    : mode == FileMode::append ? O_WRONLY | O_CREAT | O_APPEND
                                               : O_RDWR | O_CREAT;
  const int descriptor = ::open(path.c_str(), flags | O_CLOEXEC, 0600);
  if (descriptor < 0) return std::nullopt;
  return File(descriptor);
}

File::~File() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

std::optional<size_t> File::read(char* to, size_t size) const {
  return transfer(size, [&](size_t done) { return ::read(descriptor_, to + done, size - done); });
}

std::optional<size_t> File::readAt(int64_t offset, char* to, size_t size) const {
  return transfer(size, [&](size_t done) {
    return ::pread(descriptor_, to + done, size - done, offset + static_cast<int64_t>(done));
  });
}

bool File::write(std::string_view bytes) const {
  return bytes.size() == transfer(bytes.size(), [&](size_t done) {
           return ::write(descriptor_, bytes.data() + done,
                          std::min(bytes.size() - done, kMostWritten));
         });
}

bool File::writeAt(int64_t offset, std::string_view bytes) const {
  return bytes.size() == transfer(bytes.size(), [&](size_t done) {
           return ::pwrite(descriptor_, bytes.data() + done,
                           std::min(bytes.size() - done, kMostWritten),
                           offset + static_cast<int64_t>(done));
         });
}

bool File::truncate(int64_t size) const {
  return ::ftruncate(descriptor_, size) == 0;
}
bool File::seek(int64_t offset) const {
  return ::lseek(descriptor_, offset, SEEK_SET) == offset;
}

int64_t File::size() const {
  struct stat facts {};
  return ::fstat(descriptor_, &facts) == 0 ? facts.st_size : -1;
}

bool File::sync() const {
  return ::fsync(descriptor_) == 0;
}

bool syncPath(const std::filesystem::path& path) {
  const auto file = File::open(path, FileMode::read);
  return file && file->sync();
}

std::optional<std::string> readFile(const std::filesystem::path& path, size_t cap) {
  const auto file = File::open(path, FileMode::read);
  if (!file) return std::nullopt;
  std::string bytes;
  for (;;) {
    const size_t had = bytes.size();
    const auto expected = static_cast<size_t>(std::max<int64_t>(file->size(), 0));
    if (expected > cap) return std::nullopt;
    // One byte more than expected shows the end. Some files do not know their size.
    const size_t wanted = std::max<size_t>(expected > had ? expected - had : 0, 4095);
    const size_t room = std::min(wanted, cap - had) + 1;
    bytes.resize(had + room);
    const auto count = file->read(bytes.data() + had, room);
    if (!count || had + *count > cap) return std::nullopt;
    bytes.resize(had + *count);
    if (*count < room) return bytes;
  }
}

std::filesystem::path unusedNameBeside(const std::filesystem::path& path) {
  static std::atomic<uint64_t> number{0};
  const std::string name =
      "." + std::to_string(::getpid()) + "-" + std::to_string(++number) + ".new";
  return path.parent_path() / name;
}

void dropLink(const std::filesystem::path& folder) {
  std::error_code missing;
  if (std::filesystem::is_symlink(folder, missing)) std::filesystem::remove(folder, missing);
}

bool replaceFile(const std::filesystem::path& path, std::string_view bytes, Durable durable) {
  std::error_code ignored;
  std::filesystem::create_directories(path.parent_path(), ignored);
  const std::filesystem::path fresh = unusedNameBeside(path);

  const auto written = [&] {
    const auto file = File::open(fresh, FileMode::write);
    return file && file->write(bytes) && (durable == Durable::process || file->sync());
  }();
  if (!written || ::rename(fresh.c_str(), path.c_str()) != 0) {
    ::unlink(fresh.c_str());
    return false;
  }
  return durable == Durable::process || syncPath(path.parent_path());
}

}  // namespace base
