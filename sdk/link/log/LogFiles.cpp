#include "sdk/link/log/LogFiles.h"

#include <sys/stat.h>

#include <algorithm>
#include <ctime>

#include "base/Clock.h"
#include "base/Format.h"
#include "base/Text.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/XpSystem.h"

namespace qel {

namespace fs = std::filesystem;

namespace {

constexpr int64_t kLargestFile = 262'144;
constexpr int kMostContinuations = 9999;
constexpr int64_t kSecondsOfDay = 86'400;
constexpr size_t kDateLength = std::string_view("2024-05-01").size();

/// Files that others leave beside the log, such as address lists, are not counted with it.
bool isLog(const fs::path& path) {
  const std::string name = path.filename().string();
  return name.find(".log") != std::string::npos && name.find("adr.") == std::string::npos;
}

std::vector<fs::path> entries(const fs::path& folder) {
  std::vector<fs::path> found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; entry != end; entry.increment(error)) {
    found.push_back(entry->path());
  }
  std::sort(found.begin(), found.end());
  return found;
}

bool isDay(const fs::path& path) {
  const std::string name = path.filename().string();
  return name.size() == kDateLength && name[4] == '-' && name[7] == '-';
}

int64_t sizeOf(const fs::path& path) {
  std::error_code error;
  const auto size = fs::file_size(path, error);
  return error ? 0 : static_cast<int64_t>(size);
}

void removeLogged(const fs::path& path) {
  std::error_code error;
  fs::remove_all(path, error);
  if (error) qelError()("remove file error. file:%s, errno:%d", path.c_str(), error.value());
}

}  // namespace

LogFiles::LogFiles(fs::path root) : root_(std::move(root)) {}

std::string LogFiles::date(int daysAgo) {
  const std::tm day = xp_localtime(base::clock().wallSeconds() - daysAgo * kSecondsOfDay);
  return base::format("%04d-%02d-%02d", day.tm_year + 1900, day.tm_mon + 1, day.tm_mday);
}

fs::path LogFiles::mergeFolder() const {
  const fs::path folder = root_ / "cache";
  std::error_code error;
  fs::create_directories(folder, error);
  return folder;
}

std::vector<fs::path> LogFiles::logsOf(const std::string& date) const {
  std::vector<fs::path> logs = entries(root_ / date);
  std::erase_if(logs, [](const fs::path& path) { return !isLog(path); });
  return logs;
}

/// The newest file of this hour, or the next one when that is large.
fs::path LogFiles::fileNow() const {
  const std::string today = date();
  const std::string hourFile =
      base::format("%02d.log", xp_localtime(base::clock().wallSeconds()).tm_hour);
  const fs::path first = root_ / today / hourFile;
  std::vector<fs::path> ofHour = logsOf(today);
  std::erase_if(ofHour, [&](const fs::path& path) {
    return !path.filename().string().starts_with(hourFile);
  });
  if (ofHour.empty()) return first;
  const fs::path& newest = ofHour.back();
  if (sizeOf(newest) <= kLargestFile) return newest;
  const int last = base::toNumber<int32_t>(newest.extension().string().substr(1)).value_or(0);
  return first.string() + base::format(".%04d", std::min(last + 1, kMostContinuations));
}

void LogFiles::write(std::string_view lines) {
  const fs::path path = fileNow();
  std::error_code error;
  // The caches may be emptied at any time.
  if (!current_ || path != currentPath_ || !fs::exists(path, error)) {
    fs::create_directories(path.parent_path(), error);
    current_ = base::File::open(path, base::FileMode::append);
    currentPath_ = path;
  }
  // Nobody can be told here: a line about it would only be the next to fail.
  if (current_ && !current_->write(lines)) current_.reset();
}

void LogFiles::trimToday(int64_t mostBytes) {
  int64_t total = sizeOfToday();
  for (const fs::path& log : logsOf(date())) {
    if (total <= mostBytes) return;
    if (log == currentPath_) continue;
    qelDebug()("remove oldest file succ. file:%s, totalSize:%ld, fileSize:%ld", log.c_str(), total,
               sizeOf(log));
    total -= sizeOf(log);
    removeLogged(log);
  }
}

void LogFiles::removeOld(int daysKept) {
  const std::string oldest = date(daysKept);
  for (const fs::path& path : entries(root_)) {
    if (!isDay(path) || path.filename().string() >= oldest) continue;
    qelInfo()("remove old file:%s", path.c_str());
    removeLogged(path);
  }
  const int64_t bound = base::clock().wallSeconds() - daysKept * kSecondsOfDay;
  for (const fs::path& path : entries(root_ / "cache")) {
    struct stat facts {};
    if (::stat(path.c_str(), &facts) == 0 && facts.st_mtime < bound) removeLogged(path);
  }
}

void LogFiles::clear() {
  for (const fs::path& day : entries(root_)) {
    if (!isDay(day)) continue;
    for (const fs::path& path : entries(day)) {
      if (path != currentPath_) removeLogged(path);
    }
    if (day != currentPath_.parent_path()) removeLogged(day);
  }
  if (current_ && !current_->truncate(0)) {
    qelError()("remove file error. file:%s, errno:%d", currentPath_.c_str(), errno);
  }
}

int64_t LogFiles::sizeOfToday() const {
  int64_t total = 0;
  for (const fs::path& log : logsOf(date())) total += sizeOf(log);
  return total;
}

/// Piece by piece: days of logs do not fit into memory.
bool LogFiles::merge(const std::vector<fs::path>& logs, const fs::path& target) const {
  const auto merged = base::File::open(target, base::FileMode::write);
  if (!merged) {
    qelError()("Open error. cacheFile:%s, errno:%d", target.c_str(), errno);
    return false;
  }
  std::string piece(1 << 18, '\0');
  for (const fs::path& log : logs) {
    const auto file = base::File::open(log, base::FileMode::read);
    if (!file) {
      qelError()("open file error. file:%s", log.c_str());
      continue;
    }
    qelInfo()("process file:%s", log.c_str());
    // It may grow meanwhile; the heading tells what follows.
    int64_t left = std::max<int64_t>(file->size(), 0);
    if (!merged->write(base::format("read file:%s, size:%ld\n", log.c_str(), left))) {
      return false;
    }
    while (left > 0) {
      const auto want = static_cast<size_t>(std::min<int64_t>(left, piece.size()));
      const auto count = file->read(piece.data(), want);
      if (!count || *count == 0) break;
      if (!merged->write({piece.data(), *count})) return false;
      left -= static_cast<int64_t>(*count);
    }
  }
  return true;
}

fs::path LogFiles::mergeDay(const std::string& date) const {
  std::vector<fs::path> logs = entries(root_ / date);
  std::erase_if(logs, [](const fs::path& path) {
    return path.filename().string().find(".log") == std::string::npos;
  });
  if (logs.empty()) {
    qelError()("List error. folder:%s", (root_ / date).c_str());
    return {};
  }
  const fs::path target = mergeFolder() / (date + ".log");
  return merge(logs, target) ? target : fs::path();
}

std::optional<LogFiles::Merged> LogFiles::mergeTime(int64_t begin, int64_t end) const {
  // Lines reach the disk some time after they were written.
  constexpr int64_t kSlack = 600;
  // The disk tells when a file was last written to, not when it was begun; it holds one hour at
  // most.
  constexpr int64_t kLongestFile = 3600;
  std::vector<fs::path> all;
  std::vector<fs::path> logs;
  for (const fs::path& day : entries(root_)) {
    if (!isDay(day)) continue;
    for (const fs::path& path : entries(day)) {
      struct stat facts {};
      if (path.filename().string().find(".log") == std::string::npos) continue;
      if (::stat(path.c_str(), &facts) != 0) continue;
      all.push_back(path);
      const int64_t early = facts.st_mtime - kLongestFile;
      if (facts.st_mtime + kSlack >= begin && early <= end + kSlack) logs.push_back(path);
    }
  }
  if (all.empty()) return std::nullopt;
  if (logs.empty()) {
    qelInfo()("当前时间范围内没有log可以拉取，上传最后一个log文件!");
    logs.push_back(all.back());
  }
  const fs::path target = mergeFolder() / (std::to_string(base::clock().wallMs()) + ".cmb");
  if (!merge(logs, target)) {
    qelError()("List or Open error. dir:%s, file:%s, errno:%d", root_.c_str(), target.c_str(),
               errno);
    removeLogged(target);
    return std::nullopt;
  }
  qelDebug()("open succ. totalLogFile:%s, size:%ld, logFileList.size:%zu", target.c_str(),
             sizeOf(target), logs.size());
  return Merged{target, sizeOf(target)};
}

}  // namespace qel
