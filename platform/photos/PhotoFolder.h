#pragma once

#include <filesystem>
#include <functional>

#include "platform/photos/Asset.h"

namespace platform::photos {

/// The folder of the user's originals, and the only code that changes anything in it. It never
/// unlinks, rewrites or replaces a file: it adds under a free name and moves into ".trash". Hidden
/// files and folders are not part of the library. Any thread.
class PhotoFolder {
 public:
  struct File {
    FileVersion version;
    /// See KnownFile.
    int64_t changedNs = 0;
  };
  struct Listing {
    std::vector<File> files;
    /// The folder itself and all below it.
    std::vector<std::filesystem::path> folders;
  };

  /// `links` is a folder of the phone's own.
  PhotoFolder(std::filesystem::path root, std::filesystem::path links)
      : root_(std::move(root)), links_(std::move(links)) {}

  /// Every picture and video that isn't empty. Links are not followed.
  Listing list() const;
  /// Where to read the file. Everybody else's paths are UTF-8, so a file whose own is not is
  /// reached through a link.
  QString pathOf(const FileVersion& file) const;
  /// False when the file has gone or was rewritten.
  bool holds(const FileVersion& file) const;

  /// The library's own file to which the path leads; none when it leads elsewhere.
  std::optional<FileVersion> find(const std::filesystem::path& path) const;

  /// The path below the folder, whether a file lies there or not; empty when it leads elsewhere.
  std::string relativePathOf(const std::filesystem::path& path) const;

  /// Makes a new file whole and durable, or not at all. `write` fills the file at the given path.
  /// A file of that name and content stands for it, so that a save can be repeated. For one thread
  /// at a time.
  std::optional<FileVersion> add(
      const std::string& name,
      const std::function<bool(const std::filesystem::path&)>& write) const;
  /// Keeps the file's path below ".trash", so that moving it back restores the same asset.
  [[nodiscard]] bool moveToTrash(const FileVersion& file) const;

 private:
  void listBelow(const std::string& prefix, int depth, Listing& listing) const;
  std::optional<FileVersion> versionOf(const std::string& relativePath) const;

  const std::filesystem::path root_;
  const std::filesystem::path links_;
};

}  // namespace platform::photos
