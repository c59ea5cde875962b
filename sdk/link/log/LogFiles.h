#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Files.h"

namespace qel {

/// The log on the disk: a folder for each day, in it a file for each hour, and further ones when
/// that grows. Reading may happen beside writing; all else belongs to one thread.
class LogFiles {
 public:
  explicit LogFiles(std::filesystem::path root);

  const std::filesystem::path& root() const { return root_; }
  /// Where merged files lie; made when missing.
  std::filesystem::path mergeFolder() const;

  /// Appends to the file of this hour. A file that could not be written is opened anew next time.
  void write(std::string_view lines);
  /// Removes the oldest files of today until the rest fits.
  void trimToday(int64_t mostBytes);
  /// Removes the days before the last ones, and merged files of that age.
  void removeOld(int daysKept);
  /// Removes everything but the file that is being written, and empties that.
  void clear();
  int64_t sizeOfToday() const;

  /// All of one day in one file ("2024-05-01"); empty without any.
  std::filesystem::path mergeDay(const std::string& date) const;
  struct Merged {
    std::filesystem::path path;
    int64_t size = 0;
  };
  /// The files that were written to in a time, in seconds since 1970; the newest one when none was.
  /// nullopt when there is no log at all or the disk refuses.
  std::optional<Merged> mergeTime(int64_t begin, int64_t end) const;

  /// The local date, some days ago.
  static std::string date(int daysAgo = 0);

 private:
  std::filesystem::path fileNow() const;
  std::vector<std::filesystem::path> logsOf(const std::string& date) const;
  bool merge(const std::vector<std::filesystem::path>& logs,
             const std::filesystem::path& target) const;

  const std::filesystem::path root_;
  std::filesystem::path currentPath_;
  std::optional<base::File> current_;
};

}  // namespace qel
