#pragma once

#include <deque>
#include <filesystem>
#include <string>

namespace qel {

/// The packed reports that could not be delivered, the oldest first, in one file of bounded size.
/// Belongs to one thread.
class ReportCache {
 public:
  explicit ReportCache(std::filesystem::path file) : file_(std::move(file)) {}

  /// A file that does not read is removed.
  void load();
  /// The oldest ones make room for it.
  void add(std::string body);
  /// Takes out what was delivered; others may have evicted it meanwhile.
  void drop(const std::string& body);
  const std::deque<std::string>& bodies() const { return bodies_; }

 private:
  void save() const;

  const std::filesystem::path file_;
  std::deque<std::string> bodies_;
};

}  // namespace qel
