#include "service/access/UploadedLogs.h"

#include <algorithm>
#include <vector>

#include "base/Files.h"

namespace service {
namespace {

constexpr int64_t kLargestLog = 64 << 20;
constexpr int64_t kLargestFolder = 1 << 30;

/// Gaps between the pieces read as zeros.
bool wouldChange(const base::File& file, int64_t offset, std::string_view bytes) {
  std::string stored(bytes.size(), '\0');
  if (!file.readAt(offset, stored.data(), stored.size())) return true;
  return !std::ranges::equal(stored, bytes,
                             [](char old, char fresh) { return old == 0 || old == fresh; });
}

}  // namespace

bool UploadedLogs::write(uint64_t user, const std::string& batch, int64_t offset,
                         std::string_view bytes) {
  const int64_t end = offset + std::ssize(bytes);
  std::lock_guard lock(mutex_);
  if (offset < 0 || end > kLargestLog) return false;
  makeRoom(end);
  std::error_code ignored;
  std::filesystem::create_directories(folder_, ignored);
  const std::string name = (user ? std::to_string(user) + "-" : "") + batch + ".log";
  const auto file = base::File::open(folder_ / name, base::FileMode::readWrite);
  return file && !wouldChange(*file, offset, bytes) && file->writeAt(offset, bytes);
}

void UploadedLogs::makeRoom(int64_t size) const {
  constexpr int64_t kOverhead = 64 << 10;  // so that empty files count too
  struct Log {
    std::filesystem::file_time_type time;
    std::filesystem::path path;
    int64_t size;
  };
  std::vector<Log> logs;
  std::error_code failed;
  for (std::filesystem::directory_iterator entry(folder_, failed), end; !failed && entry != end;
       entry.increment(failed)) {
    logs.push_back({entry->last_write_time(failed), entry->path(),
                    kOverhead + static_cast<int64_t>(entry->file_size(failed))});
    size += logs.back().size;
  }
  if (size <= kLargestFolder) return;
  std::ranges::sort(logs, {}, &Log::time);
  for (const Log& oldest : logs) {
    if (size <= kLargestFolder) return;
    if (std::filesystem::remove(oldest.path, failed)) size -= oldest.size;
  }
}

}  // namespace service
