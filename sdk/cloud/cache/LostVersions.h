#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace cloud {

/// For when an older copy of the service was put back. It refuses the version of each list that the
/// phone has loaded since the copy was made. It knows the versions of the others, and would never
/// name what the phone has changed in these without a load, such as a file that it has deleted. So
/// whichever list is refused first marks all that are cached, and a marked one begins anew as if it
/// had been refused itself. Any thread.
class LostVersions {
 public:
  /// Of the last marking; to be read before a request that may be refused.
  uint64_t number() const { return number_; }
  /// Unless another list has done so since the number was read.
  void markAll(uint64_t number);

  static bool isMarked(const std::string& version) { return version.starts_with(kMark); }
  /// The statement that marks the versions of a table.
  static std::string markColumn(const std::string& table) {
    return "UPDATE " + table + " SET version = '" + kMark + "' || version";
  }
  static std::string withoutMarks(std::string version);

 private:
  static constexpr const char* kMark = "lost:";

  std::atomic<uint64_t> number_ = 0;
};

}  // namespace cloud
