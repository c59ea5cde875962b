#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>

namespace service {

/// A folder of what phones have sent: reports and logs. Anybody may send some, so each file and all
/// of them together have a limit, and the oldest go. A nearly full disk takes none. Any thread.
class ReportFolder {
 public:
  struct Limits {
    int64_t largestFile = 1 << 20;
    int64_t all = 500 << 20;
  };
  explicit ReportFolder(std::filesystem::path folder) : ReportFolder(std::move(folder), Limits()) {}
  ReportFolder(std::filesystem::path folder, Limits limits)
      : folder_(std::move(folder)), limits_(limits) {}

  const std::filesystem::path& path() const { return folder_; }

  /// A report that comes again takes its own place; one that is too large is cut off. False when
  /// the disk refuses.
  bool keep(const std::string& name, std::string_view text);
  /// Adds a piece to a file. They may come in any order, and twice; bytes that have arrived are
  /// never changed. False also when the file would get too large.
  bool write(const std::string& name, int64_t offset, std::string_view bytes);

 private:
  /// For so many bytes. False when the disk has none.
  bool makeRoom(int64_t size) const;

  const std::filesystem::path folder_;
  const Limits limits_;
  std::mutex mutex_;
};

}  // namespace service
