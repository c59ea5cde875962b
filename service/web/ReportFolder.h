#pragma once

#include <filesystem>
#include <mutex>
#include <string>

namespace service {

/// A folder of readable reports from phones. Anybody may send one, so their size and number are
/// capped: the oldest go. Any thread.
class ReportFolder {
 public:
  explicit ReportFolder(std::filesystem::path folder) : folder_(std::move(folder)) {}

  /// As ID.txt; a report that comes again takes its own place. False when the disk refuses.
  bool keep(const std::string& id, const std::string& text);

 private:
  const std::filesystem::path folder_;
  std::mutex mutex_;
};

}  // namespace service
