#pragma once

#include <map>
#include <set>

#include "platform/photos/PhotoFolder.h"
#include "platform/photos/PhotoIndex.h"
#include "platform/photos/Snapshot.h"

namespace platform::photos {

/// Turns the files of the photo folder into snapshots, reading only those that it has not seen.
/// For one thread at a time.
class FolderScanner {
 public:
  struct Result {
    /// Null when nothing has changed since the last scan.
    SnapshotPtr snapshot;
    /// Some files are new and may still be being written: scan again soon.
    bool hasUnsettledFiles = false;
  };

  FolderScanner(PhotoFolder folder, std::filesystem::path indexPath)
      : folder_(std::move(folder)), index_(std::move(indexPath)) {}

  /// The first scan takes every file. Later ones take a new file when two in a row have found it
  /// the same, so that half a copy never becomes an asset. No files at all may be a disk that was
  /// taken out: nothing is listed then, and nothing forgotten.
  Result scan(const std::vector<PhotoFolder::File>& files);
  /// For a file that is known to be whole.
  void settle(const FileVersion& file) { unsettled_.insert(file); }

 private:
  /// Notes it for the index when the file can be opened now.
  AssetPtr read(const PhotoFolder::File& file, bool isRewritten, PhotoIndex::Entries& read) const;
  std::optional<media::MediaFacts> probe(const FileVersion& file) const;

  const PhotoFolder folder_;
  PhotoIndex index_;
  bool hasScanned_ = false;
  bool isEmpty_ = false;
  std::map<FileVersion, AssetPtr> assets_;
  std::set<FileVersion> unsettled_;
  /// The paths of unsettled files that have taken the place of an asset.
  std::set<std::string> rewritten_;
};

}  // namespace platform::photos
