#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "service/content/OpenContent.h"

namespace service {

/// A content-addressed store: all whole contents by their SHA-1, each once, however many files have
/// it (deduplication). The smallest lie in the accounts' database, each other in a file of its own.
/// Also those still arriving. A file appears in one step, and is on the disk when the call returns.
/// Any thread.
class ContentStore {
 public:
  using SmallContents = std::function<std::optional<std::string>(const std::string& sha1)>;
  explicit ContentStore(std::filesystem::path folder, SmallContents smallContents = {});
  /// Where the files lie.
  static std::filesystem::path wholeFolder(const std::filesystem::path& folder);

  /// nullopt when there is no such content.
  std::optional<int64_t> size(std::string_view sha1) const;
  /// Content of another size is damaged and counts as missing.
  bool has(std::string_view sha1, int64_t size) const { return this->size(sha1) == size; }
  std::optional<OpenContent> open(std::string_view sha1) const;
  /// Its path. A content of the database gets a copy for whoever needs one.
  std::filesystem::path withFile(std::string_view sha1) const;

  // The files alone: these ask nothing of the database, whose lock the caller may hold.

  bool hasFile(std::string_view sha1, int64_t size) const;
  /// Reads it to compare the digest, one that takes long only once a day until it changes. Throws
  /// when stopReading() comes first.
  bool hasWholeFile(std::string_view sha1, int64_t size) const;
  /// Whether that takes longer than a client waits for an answer.
  bool takesLongToRead(std::string_view sha1, int64_t size) const;
  void stopReading() { isStopped_ = true; }
  /// How much more the disk may take. It never gets full: then nothing could be deleted either.
  int64_t room() const;
  std::filesystem::path path(std::string_view sha1) const;

  /// False when the disk refuses or has no room.
  [[nodiscard]] bool add(std::string_view sha1, std::string_view bytes);
  /// Also removes its thumbnails and previews.
  void remove(std::string_view sha1);

  /// Where a content grows until it is whole.
  std::filesystem::path arrivingPath(std::string_view name) const;
  /// Removes what nobody has gone on with for a month, on a nearly full disk for a day.
  void dropAbandoned() const;
  /// Makes the whole, verified file that was opened at arrivingPath(name) the content. When another
  /// upload has moved it already, what lies there now is not this file and is left alone.
  [[nodiscard]] bool acceptArrived(std::string_view name, const base::File& file,
                                   std::string_view sha1);

  /// See Content.
  std::filesystem::path previewFolder() const { return folder_ / "previews"; }
  std::filesystem::path thumbnailPath(std::string_view sha1, int side) const;
  /// Not when the content has been removed since it was read.
  void keepThumbnail(std::string_view sha1, int side, std::string_view picture) const;

 private:
  void endJournal();
  bool hasDigest(const base::File& file, std::string_view sha1) const;
  void removeThumbnails(std::string_view sha1) const;
  std::filesystem::path copyPath(std::string_view sha1) const;

  const std::filesystem::path folder_;
  const SmallContents smallContents_;
  std::mutex moveMutex_;
  std::atomic<bool> isStopped_ = false;
  mutable std::mutex foundWholeMutex_;
  struct Reading {
    std::string state;  // of the file
    int64_t time = 0;   // in microseconds, of a clock that nobody sets
  };
  /// By digest: when large files were last found whole.
  mutable std::map<std::string, Reading, std::less<>> foundWhole_;
};

}  // namespace service
