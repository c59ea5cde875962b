#pragma once

#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/Files.h"

namespace service {

/// Brings small contents to the disk with one write each, where a file of its own takes several.
/// Their files are written as well, and reach the disk in the system's own time; what a power cut
/// has taken from them comes back from here at the next start. Any thread.
class ContentJournal {
 public:
  static constexpr int64_t kLargestContent = 512 << 10;
  static constexpr int64_t kCapacity = 32 << 20;

  using Contents = std::set<std::string, std::less<>>;  // by digest
  struct Files {
    /// Writes the file of a content anew.
    std::function<bool(std::string_view sha1, std::string_view bytes)> restore;
    /// Brings the files to the disk.
    std::function<bool(const Contents&)> sync;
  };

  /// Restores what a power cut has taken.
  ContentJournal(std::filesystem::path path, Files files);

  /// On the disk when the call returns. False when the disk refuses, or the content is too large.
  [[nodiscard]] bool add(std::string_view sha1, std::string_view bytes);
  /// So that a restart does not bring it back.
  void remove(std::string_view sha1);

 private:
  struct Record;

  std::optional<Record> read(int64_t offset) const;
  void recover();
  [[nodiscard]] bool append(std::string_view sha1, int64_t size, std::string_view bytes);
  void makeRoom(int64_t end);
  [[nodiscard]] bool startAnew();

  const std::filesystem::path path_;
  const Files files_;
  std::mutex mutex_;
  std::optional<base::File> file_;
  /// Tells the records of this round from those of earlier ones, which the new ones overwrite.
  std::string round_;
  int64_t end_ = 0;
  int64_t room_ = 0;  // the bytes that the file has on the disk already
  Contents contents_;
  /// False once a file could not be restored or synced: the records are kept for the next start.
  bool mayStartAnew_ = true;
  /// A sync has failed: earlier records may have a gap, at which a restart would stop reading.
  bool isDoubtful_ = false;
};

}  // namespace service
