#include "service/common/ReportFolder.h"

#include <algorithm>
#include <vector>

#include "base/Files.h"
#include "service/common/DiskRoom.h"

namespace service {
namespace {

/// Gaps between the pieces read as zeros.
bool wouldChange(const base::File& file, int64_t offset, std::string_view bytes) {
  std::string stored(bytes.size(), '\0');
  if (!file.readAt(offset, stored.data(), stored.size())) return true;
  return !std::ranges::equal(stored, bytes,
                             [](char old, char fresh) { return old == 0 || old == fresh; });
}

/// The name may come from anybody.
std::filesystem::path placeIn(const std::filesystem::path& folder, const std::string& name) {
  return folder / std::filesystem::path(name).filename();
}

}  // namespace

bool ReportFolder::keep(const std::string& name, std::string_view text) {
  std::lock_guard lock(mutex_);
  const std::string_view kept = text.substr(0, static_cast<size_t>(limits_.largestFile));
  return makeRoom(std::ssize(kept)) &&
         base::replaceFile(placeIn(folder_, name), kept, base::Durable::process);
}

bool ReportFolder::write(const std::string& name, int64_t offset, std::string_view bytes) {
  const int64_t end = offset + std::ssize(bytes);
  std::lock_guard lock(mutex_);
  if (offset < 0 || end > limits_.largestFile || !makeRoom(end)) return false;
  const auto file = base::File::open(placeIn(folder_, name), base::FileMode::readWrite);
  return file && !wouldChange(*file, offset, bytes) && file->writeAt(offset, bytes);
}

bool ReportFolder::makeRoom(int64_t size) const {
  std::error_code failed;
  base::dropLink(folder_);
  std::filesystem::create_directories(folder_, failed);
  if (size > diskRoom(folder_)) return false;
  constexpr int64_t kOverhead = 64 << 10;  // so that empty files count too
  struct Report {
    std::filesystem::file_time_type time;
    std::filesystem::path path;
    int64_t size;
  };
  std::vector<Report> reports;
  for (std::filesystem::directory_iterator entry(folder_, failed), end; !failed && entry != end;
       entry.increment(failed)) {
    reports.push_back({entry->last_write_time(failed), entry->path(),
                       kOverhead + static_cast<int64_t>(entry->file_size(failed))});
    size += reports.back().size;
  }
  if (size <= limits_.all) return true;
  std::ranges::sort(reports, {}, &Report::time);
  for (const Report& oldest : reports) {
    if (size <= limits_.all) break;
    if (std::filesystem::remove(oldest.path, failed)) size -= oldest.size;
  }
  return true;
}

}  // namespace service
